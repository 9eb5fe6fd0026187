import type { ReactNode } from 'react';
import { Badge, type Tone } from '../../../kit/index.ts';
import type { RiskLevel } from './schedule-risk.ts';

export const riskLevelColours: Record<RiskLevel, Tone> = { low: 'green', medium: 'yellow', high: 'orange', critical: 'red' };

export const RiskBadge = ({ level }: { level: RiskLevel }) => <Badge tone={riskLevelColours[level]}>{level.toUpperCase()}</Badge>;

export const Insights = ({ sentences, tone, mark }: { sentences: string[]; tone: Tone; mark: ReactNode }) => (
  <ul className={`insights strip tone-${tone}`}>
    {sentences.map(sentence => (
      <li key={sentence}>
        <span aria-hidden="true">{mark}</span>
        {sentence}
      </li>
    ))}
  </ul>
);
