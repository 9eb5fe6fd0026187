import { ShieldAlert } from 'lucide-react';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { choice, date, type Field, Figures, number, type OwnProps, own, register, StatusBadge, shown, text } from '../../kit/index.ts';
import { IMPACT_LABELS, PROBABILITY_LABELS, RISK_CATEGORIES, RISK_LEVELS, RISK_RESPONSES, RISK_STATUSES } from './choices.ts';
import { RiskMatrix } from './matrix.tsx';
import { effectiveRiskScore, type Risk, ratedScore, riskFigures, riskLevelForScore } from './rules.ts';
import './risk.css';

const MIDDLE = 3;
const rated = (risk: Partial<Risk>) => ({ probability: Number(risk.probability) || MIDDLE, impact: Number(risk.impact) || MIDDLE });
const toneOfScore = (score: number) => RISK_LEVELS.tone(riskLevelForScore(score));

function RatingSlider({ id, value, onChange, words }: OwnProps<Risk> & { words: readonly string[] }) {
  return (
    <div className="risk-slider">
      <input
        id={id}
        type="range"
        min={1}
        max={5}
        value={Number(value) || MIDDLE}
        onChange={event => onChange(event.target.valueAsNumber)}
      />
      <p className="quiet small">
        <span>{words[0]}</span>
        <span>{words.at(-1)}</span>
      </p>
    </div>
  );
}

/** A slider from 1 to 5 whose label names the current rating. */
const rating = (key: 'probability' | 'impact', label: string, words: readonly string[]): Field<Risk> =>
  own(key, `${label} (1–5)`, (props: OwnProps<Risk>) => <RatingSlider {...props} words={words} />, {
    short: label,
    mark: risk => `— ${words[rated(risk)[key] - 1] ?? ''}`,
  });

function scoreOfDraft(risk: Partial<Risk>) {
  const score = ratedScore(rated(risk));
  return <span className={`text-${toneOfScore(score)}`}>{`${score} — ${riskLevelForScore(score)}`}</span>;
}

const EXPORTED = [
  'risk_id',
  'category',
  'description',
  'probability',
  'impact',
  { key: 'level', label: 'Level' },
  'owner',
  'response',
  'mitigation',
  'status',
] as const;

export default register(
  { list: api.getRisks, save: api.saveRisk, remove: api.deleteRisk },
  {
    title: 'Risk Register',
    line: 'Identify, assess and manage project risks',
    fields: [
      text('risk_id', 'Risk # / ID', { short: 'Risk #', placeholder: 'R-001' }),
      choice('category', 'Category', RISK_CATEGORIES, { required: true }),
      text('description', 'Description', { required: 'Description required', rows: 2, placeholder: 'Describe the risk…' }),
      rating('probability', 'Probability', PROBABILITY_LABELS),
      rating('impact', 'Impact', IMPACT_LABELS),
      shown('Risk Score', scoreOfDraft),
      text('owner', 'Owner', { placeholder: 'Responsible person' }),
      choice('response', 'Response Strategy', RISK_RESPONSES, { short: 'Response' }),
      choice('status', 'Status', RISK_STATUSES),
      text('mitigation', 'Mitigation Plan', { rows: 2, placeholder: 'Steps to reduce the risk…' }),
      text('trigger_conditions', 'Trigger Conditions', { rows: 2, placeholder: 'What signals indicate this risk is materializing…' }),
      text('contingency_plan', 'Contingency Plan', { rows: 2, placeholder: 'What to do if the risk occurs…' }),
      number('residual_risk', 'Residual Risk Score (1–25)', { min: 1, max: 25, placeholder: 'After mitigation' }),
      date('review_date', 'Review Date'),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: { category: 'Financial', probability: MIDDLE, impact: MIDDLE, response: 'Mitigate', status: 'Open' },
    send: (changes, draft) => {
      const risk_score = ratedScore(rated(draft));
      return { ...changes, ...rated(draft), risk_score, level: riskLevelForScore(risk_score) };
    },
    columns: [
      { key: 'risk_id', fit: true },
      'category',
      'description',
      { key: 'probability', label: 'P', align: 'right' },
      { key: 'impact', label: 'I', align: 'right' },
      { label: 'Score', value: effectiveRiskScore, align: 'right', tone: risk => toneOfScore(effectiveRiskScore(risk)) },
      { label: 'Level', value: ratedScore, show: risk => <StatusBadge status={riskLevelForScore(ratedScore(risk))} of={RISK_LEVELS} /> },
      'owner',
      'response',
      { key: 'status', inline: true },
    ],
    above: ({ context: { rows } }) => (
      <>
        <Figures of={riskFigures(rows, new Date())} />
        <RiskMatrix risks={rows} />
      </>
    ),
    filters: {
      level: {
        all: 'All Levels',
        options: () => RISK_LEVELS.options,
        keep: (risk, level) => riskLevelForScore(effectiveRiskScore(risk)) === level,
      },
      status: 'All Statuses',
      category: 'All Categories',
    },
    count: ({ shown }) => plural(shown.length, 'risk'),
    csv: { name: 'risk-register', columns: [...EXPORTED] },
    print: { name: 'Risk Register', columns: [...EXPORTED] },
    texts: {
      add: 'Add Risk',
      edit: 'Edit Risk',
      addFirst: 'Add First Risk',
      save: 'Save Risk',
      added: 'Risk added',
      updated: 'Risk updated',
      deleted: 'Risk deleted',
      notLoaded: 'Failed to load risks',
      remove: risk => ({
        title: `Delete risk "${risk.description}"?`,
        message: 'The risk and its mitigation history will be removed.',
        danger: true,
      }),
      empty: { icon: <ShieldAlert />, title: 'No risks found', message: 'Add risks or adjust filters.' },
    },
  },
);
