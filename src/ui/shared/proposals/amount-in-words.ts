import { strictNum } from '../../../rules/values/values.ts';

const ONES =
  'Zero One Two Three Four Five Six Seven Eight Nine Ten Eleven Twelve Thirteen Fourteen Fifteen Sixteen Seventeen Eighteen Nineteen'.split(
    ' ',
  );
const TENS = ['', '', 'Twenty', 'Thirty', 'Forty', 'Fifty', 'Sixty', 'Seventy', 'Eighty', 'Ninety'];
const SCALES: [size: number, word: string][] = [
  [1e9, 'Billion'],
  [1e6, 'Million'],
  [1e3, 'Thousand'],
  [100, 'Hundred'],
];

function wholeInWords(whole: number): string {
  if (whole < 20) return ONES[whole]!;
  if (whole < 100) return `${TENS[Math.floor(whole / 10)]}${whole % 10 ? `-${ONES[whole % 10]}` : ''}`;
  const [size, word] = SCALES.find(([size]) => whole >= size)!;
  return `${wholeInWords(Math.floor(whole / size))} ${word}${whole % size ? ` ${wholeInWords(whole % size)}` : ''}`;
}

/** As on a cheque: "One Thousand Five Hundred Dollars and 07/100". */
export function amountInWords(amount: unknown): string {
  const signedCents = Math.round(strictNum(amount) * 100);
  const cents = Math.abs(signedCents);
  const dollars = Math.floor(cents / 100);
  const fraction = String(cents % 100).padStart(2, '0');
  return `${signedCents < 0 ? 'Minus ' : ''}${wholeInWords(dollars)} ${dollars === 1 ? 'Dollar' : 'Dollars'} and ${fraction}/100`;
}
