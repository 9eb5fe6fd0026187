/** The number that a person means: "$", "%", blanks and grouping commas are passed over; a comma before one or two last digits is a decimal comma. */
export function readNumber(text: string, whole = false): number | null | undefined {
  const bare = text.replace(/[$%\s\u00a0\u202f]/g, '').replace('−', '-');
  if (bare === '') return null;
  const plain = /^-?\d+,\d{1,2}$/.test(bare) ? bare.replace(',', '.') : bare.replaceAll(',', '');
  const value = /^[-+]?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : Number.NaN;
  if (Number.isNaN(value)) return undefined;
  return whole ? Math.trunc(value) : value;
}
