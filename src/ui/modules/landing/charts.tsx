import { useId } from 'react';
import type { TrendPoint } from '../../../contract/projects.ts';

const line = (points: readonly (readonly [x: number, y: number])[]) => points.map(point => point.map(at => at.toFixed(2)).join()).join(' ');

/** Drawn in `currentColor`, fading towards the baseline. */
function Area({ points, width, height }: { points: readonly (readonly [number, number])[]; width: number; height: number }) {
  const fade = useId();
  return (
    <>
      <linearGradient id={fade} x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor="currentColor" stopOpacity=".25" />
        <stop offset="1" stopColor="currentColor" stopOpacity="0" />
      </linearGradient>
      <polygon points={`0,${height} ${line(points)} ${width},${height}`} fill={`url(#${fade})`} />
      <polyline points={line(points)} fill="none" stroke="currentColor" vectorEffect="non-scaling-stroke" />
    </>
  );
}

export function Sparkline({ data, width = 72, height = 16 }: { data: readonly number[]; width?: number; height?: number }) {
  const top = Math.max(1, ...data);
  const bottom = Math.min(0, ...data);
  const points = data.map((value, at) => {
    const share = (value - bottom) / (top - bottom);
    return [(at * width) / (data.length - 1), height - share * (height - 2) - 1] as const;
  });
  return (
    <svg className="sparkline" width={width} height={height} aria-hidden="true">
      {data.length > 1 && (
        <>
          <Area points={points} width={width} height={height} />
          <circle cx={width} cy={points.at(-1)![1]} r="2" fill="currentColor" />
        </>
      )}
    </svg>
  );
}

const SIZE = 36;
const RADIUS = (SIZE - 6) / 2;
const ROUND = 2 * Math.PI * RADIUS;

/** A ring of project health, with the share on track in the middle. */
export function HealthDonut({ onTrack, atRisk, delayed }: { onTrack: number; atRisk: number; delayed: number }) {
  const total = onTrack + atRisk + delayed || 1;
  const arcs = [
    { name: 'on-track', from: 0, count: onTrack },
    { name: 'at-risk', from: onTrack, count: atRisk },
    { name: 'delayed', from: onTrack + atRisk, count: delayed },
  ].filter(arc => arc.count > 0);
  const ring = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, fill: 'none', strokeWidth: 3 };
  const share = `${Math.round((onTrack / total) * 100)}%`;
  return (
    <svg className="health-donut" width={SIZE} height={SIZE} role="img" aria-label={`${share} on track`}>
      <circle {...ring} />
      {arcs.map(({ name, from, count }) => (
        <circle
          key={name}
          {...ring}
          className={name}
          strokeLinecap="round"
          strokeDasharray={`${(count / total) * ROUND} ${ROUND}`}
          transform={`rotate(${(from / total) * 360 - 90} ${SIZE / 2} ${SIZE / 2})`}
        />
      ))}
      <text x={SIZE / 2} y={SIZE / 2}>
        {share}
      </text>
    </svg>
  );
}

/** A full-width line chart of recent months, with the current month's value beside it. */
export function TrendChart({ data, format }: { data: readonly TrendPoint[]; format: (value: number) => string }) {
  const last = data.at(-1);
  if (!last) return null;
  const top = Math.max(1, ...data.map(point => point.value));
  const points = data.map(
    ({ value }, at) => [data.length > 1 ? (at * 100) / (data.length - 1) : 0, 95 - (Math.max(0, value) / top) * 90] as const,
  );
  return (
    <div className="trend-chart">
      <div>
        <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
          <Area points={points} width={100} height={100} />
        </svg>
        {points.map(([x, y], at) => {
          const text = `${data[at]!.label}: ${format(data[at]!.value)}`;
          return <i key={data[at]!.label} style={{ left: `${x}%`, top: `${y}%` }} title={text} role="img" aria-label={text} />;
        })}
      </div>
      <dl>
        <dt>{last.label}</dt>
        <dd>{format(last.value)}</dd>
      </dl>
    </div>
  );
}
