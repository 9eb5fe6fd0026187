/** A moment as a part of a file's name: names in the order of their texts are in the order of their times. */
export const fileStamp = (iso = new Date().toISOString()): string => iso.replace(/[:.]/g, '-');
