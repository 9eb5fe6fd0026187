import { ArrowDown, ArrowUp, Minus, X } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { ProjectEstimate } from '../../../contract/estimating.ts';
import type { Id } from '../../../contract/operation.ts';
import { plural } from '../../../rules/values/text.ts';
import { sumOf } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { ActionButton, Badge, Banner, type Column, EmptyState, FormField, Heading, option, Table, useRead } from '../../kit/index.ts';
import { Choice } from './controls.tsx';
import { roundedCad } from './formats.ts';
import { type ComparedScope, compareScopes, hasFigures } from './rules.ts';

const titleOf = ({ name, version }: ProjectEstimate) => `${name}${version ? ` (${version})` : ''}`;

/** Green when B costs less than A. */
function Difference({ amount }: { amount: number }) {
  const sign = Math.abs(amount) < 0.005 ? 0 : Math.sign(amount);
  const [tone, Icon] = sign === 0 ? ['gray', Minus] : sign < 0 ? ['green', ArrowDown] : ['red', ArrowUp];
  return (
    <span className={`difference text-${tone}`}>
      <Icon aria-hidden="true" />
      {`${sign > 0 ? '+' : ''}${roundedCad(sign === 0 ? 0 : amount)}`}
    </span>
  );
}

const FIGURES = [
  ['labour', 'Labour'],
  ['material', 'Material'],
  ['total', 'Total'],
] as const;

const sideColumns = (side: 'a' | 'b', over: string): Column<ComparedScope>[] =>
  FIGURES.map(([figure, label]) => ({
    label,
    over,
    width: 108,
    align: 'right',
    value: scope => (hasFigures(scope[side]) ? scope[side][figure] : null),
    as: amount => (amount === null ? '—' : roundedCad(amount)),
    tone: () => (side === 'a' ? 'indigo' : 'purple'),
    footer: scopes => roundedCad(sumOf(scopes, scope => scope[side][figure])),
  }));

const differenceOf = ({ a, b }: ComparedScope) => b.total - a.total;

const columnsFor = (a: ProjectEstimate, b: ProjectEstimate): Column<ComparedScope>[] => [
  {
    key: 'name',
    label: 'Scope / Trade',
    least: '160px',
    show: scope => (
      <>
        {scope.name} {!hasFigures(scope.a) && <Badge tone="green">NEW</Badge>} {!hasFigures(scope.b) && <Badge tone="red">REMOVED</Badge>}
      </>
    ),
  },
  ...sideColumns('a', `A · ${titleOf(a)}`),
  ...sideColumns('b', `B · ${titleOf(b)}`),
  {
    label: 'Total',
    over: 'Delta (B − A)',
    align: 'right',
    value: differenceOf,
    as: amount => `+ ${roundedCad(amount)}`,
    show: scope => <Difference amount={differenceOf(scope)} />,
    footer: scopes => <Difference amount={sumOf(scopes, differenceOf)} />,
  },
];

/** The direct cost of two estimates, scope by scope. */
export function EstimateComparison({ projectId, onClose }: { projectId: Id; onClose: () => void }) {
  const { data: estimates = [], error } = useRead(api.listEstimates, projectId);
  const [chosen, setChosen] = useState<{ a?: Id; b?: Id }>({});
  const [a, b] = [chosen.a, chosen.b].map(id => estimates.find(estimate => estimate.id === id));
  const treeA = useRead(api.getEstimate, a?.id);
  const treeB = useRead(api.getEstimate, b?.id);
  const scopes = useMemo(() => compareScopes(treeA.data, treeB.data), [treeA.data, treeB.data]);
  const columns = useMemo(() => a && b && columnsFor(a, b), [a, b]);
  const failure = error ?? treeA.error ?? treeB.error;
  const loading = treeA.loading || treeB.loading;

  const options = [
    option('', '— Select estimate —'),
    ...estimates.map(estimate => option(estimate.id, [titleOf(estimate), estimate.estimate_number].filter(Boolean).join(' · '))),
  ];
  const picker = (side: 'a' | 'b', label: string) => (
    <FormField label={label}>
      <Choice value={chosen[side] ?? ''} options={options} onChange={id => setChosen({ ...chosen, [side]: Number(id) || undefined })} />
    </FormField>
  );
  return (
    <div className="screen comparison" data-print-area>
      <Heading title="Estimate Comparison" line={a && b ? `${a.name} vs ${b.name}` : 'Select two estimates to compare side by side'}>
        <ActionButton iconOnly label="Close comparison" icon={<X />} run={onClose} />
      </Heading>
      <div className="columns" data-no-print>
        {picker('a', 'Estimate A (baseline)')}
        {picker('b', 'Estimate B (compare)')}
      </div>
      {failure && <Banner tone="red">{failure}</Banner>}
      {!columns && <EmptyState title="Choose two estimates above to see the comparison." />}
      {columns && loading && <p className="quiet">Loading…</p>}
      {columns && !loading && (
        <Table
          label="Comparison"
          columns={columns}
          data={scopes}
          rowKey={scope => scope.name}
          totalLabel="Direct cost, before markups and tax"
          emptyMessage="No trade data found in the selected estimates."
        />
      )}
      <div className="list-footer" data-no-print>
        {columns && !loading && scopes.length > 0 ? `${plural(scopes.length, 'trade')} compared` : 'Select both estimates to begin'}
        <ActionButton label="Close" run={onClose} />
      </div>
    </div>
  );
}
