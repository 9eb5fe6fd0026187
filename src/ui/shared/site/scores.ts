/** An inspection's score in a list; 0 stands for one that was not scored. */
export const scoreText = (score: unknown): string => (Number(score) ? `${score}%` : '—');
