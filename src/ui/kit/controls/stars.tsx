import { Star } from 'lucide-react';

const STARS = [1, 2, 3, 4, 5];

/** One to five stars; with `onChange` the rating can be set and cleared. */
export function StarRating({ value, onChange }: { value: unknown; onChange?: (stars: number) => void }) {
  const rating = Math.max(0, Math.min(5, Math.round(Number(value) || 0)));
  if (!onChange) {
    return (
      <span className="stars" role="img" aria-label={rating ? `${rating} of 5 stars` : 'Not rated'}>
        {'★'.repeat(rating)}
        <span>{'★'.repeat(5 - rating)}</span>
      </span>
    );
  }
  return (
    <span className="stars">
      {STARS.map(stars => (
        <button
          key={stars}
          type="button"
          aria-label={`${stars} of 5 stars`}
          aria-pressed={stars === rating}
          onClick={() => onChange(stars)}
        >
          <Star className={stars <= rating ? 'on' : undefined} />
        </button>
      ))}
      {rating > 0 && (
        <button type="button" className="link" onClick={() => onChange(0)}>
          clear
        </button>
      )}
    </span>
  );
}
