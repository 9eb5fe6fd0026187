import { asksToCompare } from '../../../rules/billing/sums-and-taxes.ts';
import { Banner } from '../../kit/index.ts';

interface LeftOutProps {
  /** From `leftOutText`. */
  text?: string;
  /** Whose paper it is, where several are shown. */
  of?: string;
}

/** What was left out of a paper that was read, or is not certain. */
export function LeftOut({ text, of }: LeftOutProps) {
  if (!text) return null;
  const note = (
    <p className={asksToCompare(text) ? undefined : 'quiet'}>
      {of && <strong>{of} — </strong>}
      {text}
    </p>
  );
  return asksToCompare(text) ? <Banner tone="yellow">{note}</Banner> : note;
}
