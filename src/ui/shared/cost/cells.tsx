import type { CSSProperties } from 'react';
import { scopeColour } from '../../../rules/estimating/catalogues.ts';
import './cells.css';

const painted = (colour: string) => ({ '--colour': colour }) as CSSProperties;

/** A scope's name in the colour of its catalogue group. */
export const ScopeChip = ({ scope, blank = 'No Scope' }: { scope: string | null | undefined; blank?: string }) => (
  <span className="badge scope-chip" style={painted(scopeColour(scope))} title={scope || undefined}>
    {scope || blank}
  </span>
);

interface PercentBarProps {
  percent: number;
  colour?: string;
  title?: string;
  /** Only the bar is drawn. */
  bare?: boolean;
}

/** A small bar beside its whole percent, for the cells of a table. The bar ends at 100, the number does not. */
export const PercentBar = ({ percent, colour = 'var(--accent)', title, bare }: PercentBarProps) => (
  <span className="percent-bar" style={painted(colour)} title={title}>
    <span aria-hidden="true">
      <i style={{ width: `${Math.min(100, Math.max(0, percent))}%` }} />
    </span>
    {!bare && <b>{percent.toFixed(0)}%</b>}
  </span>
);
