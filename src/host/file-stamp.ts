/** The present moment as a part of a file's name: names in the order of their texts are in the order of their times. */
export const fileStamp = (): string => new Date().toISOString().replace(/[:.]/g, '-');
