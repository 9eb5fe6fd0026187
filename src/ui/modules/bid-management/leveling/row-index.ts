/** Two descriptions mean the same item when they share more than this part of all their words. */
const SAME_ITEM = 0.45;

/** There is one object for each distinct word, so a search compares no strings. */
interface Word {
  rowCount: number;
  /** The rows that hold this word, grouped by how many words they have. */
  groups: { size: number; rows: number[] }[];
  /** The last search whose item holds this word. */
  search: number;
}

const overlapOf = (shared: number, size: number, otherSize: number) => shared / (size + otherSize - shared);

/** An inverted index of the levelled rows, so that an item need not be compared with every row. */
export function rowIndex() {
  const vocabulary = new Map<string, Word>();
  const rowWords: Word[][] = [];
  let search = 0;

  function wordFor(text: string): Word {
    let word = vocabulary.get(text);
    if (!word) {
      word = { rowCount: 0, groups: [], search: 0 };
      vocabulary.set(text, word);
    }
    return word;
  }

  function sharedWords(row: number): number {
    let shared = 0;
    for (const word of rowWords[row]!) if (word.search === search) shared++;
    return shared;
  }

  return {
    /** The distinct words of three or more characters. */
    wordsOf: (description: string): Word[] => [...new Set(description.toLowerCase().match(/\w{3,}/g))].map(wordFor),

    add(words: Word[]): number {
      const row = rowWords.push(words) - 1;
      for (const word of words) {
        const group = word.groups.find(({ size }) => size === words.length);
        if (group) group.rows.push(row);
        // Most words are in one row only, and `push` would reserve room for many.
        else word.groups = word.groups.concat({ size: words.length, rows: [row] });
        word.rowCount++;
      }
      return row;
    },

    /** The row of highest overlap, of equal ones the earlier; none when no row is the same item. */
    closest(words: readonly Word[]): number | undefined {
      search++;
      for (const word of words) word.search = search;
      let closest: number | undefined;
      let highest = SAME_ITEM;
      let remaining = words.length;
      for (const { groups } of words.toSorted((a, b) => a.rowCount - b.rowCount)) {
        for (const { size, rows } of groups) {
          // Rarest words first: a row not found so far can share only the remaining ones. Skips the long lists of common words ("supply").
          if (overlapOf(Math.min(size, remaining), size, words.length) < highest) continue;
          for (const row of rows) {
            const overlap = overlapOf(sharedWords(row), size, words.length);
            // No two rows have the same words.
            if (overlap === 1) return row;
            if (overlap > highest || (overlap === highest && closest !== undefined && row < closest)) {
              closest = row;
              highest = overlap;
            }
          }
        }
        remaining--;
      }
      return closest;
    },
  };
}
