import { Check, ClipboardList, Info, TriangleAlert, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { isNothing } from '../../../rules/values/values.ts';
import { type Choices, type Tone, toneWords } from '../data/choices.ts';
import type { Figure } from '../data/figure.ts';

export const Card = ({ padding = true, title, children }: { padding?: boolean; title?: string; children: ReactNode }) => (
  <section className={`card ${padding ? 'padded' : ''}`}>
    {title && <h3>{title}</h3>}
    {children}
  </section>
);

export function StatCard({ label, value, sub, icon, tone }: Figure) {
  return (
    <div className="figure">
      {icon && <span className={`figure-icon tone-${tone ?? 'blue'}`}>{icon}</span>}
      <dl>
        <dt>{label}</dt>
        <dd className={tone && !icon && String(value) !== '0' ? `text-${tone}` : undefined}>{value}</dd>
        {sub && <dd className="sub">{sub}</dd>}
      </dl>
    </div>
  );
}

/** Three to six figures in a row. */
export const Figures = ({ of }: { of: readonly Figure[] }) => (
  <div className="figures">
    {of.map(figure => (
      <StatCard key={figure.label} {...figure} />
    ))}
  </div>
);

export const Badge = ({ tone = 'gray', title, children }: { tone?: Tone; title?: string; children: ReactNode }) => (
  <span className={`badge tone-${tone}`} title={title}>
    {children}
  </span>
);

const toneOf = toneWords({
  blue: 'open, submitted',
  green: 'active, on-track, responded, approved, paid, for construction',
  yellow: 'pending, at-risk, under review',
  red: 'delayed, overdue, rejected, cancelled',
  cyan: 'issued',
});

/** A coloured status badge. The colour comes from `of`, else from the common status words. */
export function StatusBadge({ status, of }: { status: unknown; of?: Choices }) {
  const text = String(status ?? '');
  if (!text) return <>—</>;
  return <Badge tone={of ? of.tone(status) : toneOf(text)}>{of ? of.label(status) : text}</Badge>;
}

export type Empty = string | { icon?: ReactNode; title: string; message?: string };

interface EmptyStateProps {
  icon?: ReactNode;
  title?: string;
  message?: string;
  action?: ReactNode;
}

export const EmptyState = ({ icon = <ClipboardList />, title = 'No records', message, action }: EmptyStateProps) => (
  <div className="empty">
    <span aria-hidden="true">{icon}</span>
    <strong>{title}</strong>
    {message && <p>{message}</p>}
    {action}
  </div>
);

/** The loading placeholder of a slow list. */
export const Skeleton = () => <div className="skeleton" role="status" aria-label="Loading…" />;

const CHIP_TONES: Record<string, Tone> = { province: 'blue', computed: 'purple' };

interface DefaultChipProps {
  kind?: 'default' | 'province' | 'schema' | 'computed';
  label?: string;
  title?: string;
}

/** Stands beside a field that was filled automatically. */
export const DefaultChip = ({ kind = 'default', label, title = 'Default value — click the field to override' }: DefaultChipProps) => (
  <span className={`chip tone-${CHIP_TONES[kind] ?? 'gray'}`} title={title} role="img" aria-label={`Default value, ${title}`}>
    {label ?? (kind === 'computed' ? 'computed' : 'auto')}
  </span>
);

/** Yes or no at a glance. */
export const Tick = ({ on, yes = 'Yes', no = 'No' }: { on: unknown; yes?: string; no?: string }) =>
  on ? <Check className="text-green" aria-label={yes} /> : <X className="text-red" aria-label={no} />;

interface BannerProps {
  tone?: Tone;
  role?: 'note' | 'status' | 'alert';
  /** Says something about the figures, and is printed with them. */
  printed?: true;
  children: ReactNode;
}

/** A notice above the screen's content. */
export const Banner = ({ tone = 'blue', role, printed, children }: BannerProps) => (
  <div className={`banner tone-${tone}`} role={role} data-no-print={!printed || undefined}>
    {tone === 'blue' || tone === 'gray' ? <Info aria-hidden="true" /> : <TriangleAlert aria-hidden="true" />}
    {children}
  </div>
);

/** Labelled values of one record; a line without a value is left out. */
export const Details = ({ title, of }: { title?: string; of: Record<string, ReactNode> }) => (
  <div className="details">
    {title && <h3>{title}</h3>}
    <dl>
      {Object.entries(of).map(([label, value]) =>
        isNothing(value) || value === false ? null : (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ),
      )}
    </dl>
  </div>
);
