import { type Column, Table } from '../../kit/index.ts';

interface Firm {
  id: number;
  company_name: string | null;
  contact_name: string | null;
  email: string | null;
}

interface PickListProps<Row> {
  firms: readonly Row[];
  contactLabel: string;
  lastColumn: Column<Row>;
  isPicked: (firm: Row) => boolean;
  onToggle: (firm: Row) => void;
  empty: string;
}

/** Firms to tick, by their box or their row. */
export function PickList<Row extends Firm>({ firms, contactLabel, lastColumn, isPicked, onToggle, empty }: PickListProps<Row>) {
  const columns: Column<Row>[] = [
    {
      head: <span />,
      align: 'center',
      show: firm => (
        <input
          type="checkbox"
          aria-label={firm.company_name || firm.email || 'This bidder'}
          checked={isPicked(firm)}
          onChange={() => onToggle(firm)}
        />
      ),
    },
    { label: 'Company', value: firm => firm.company_name },
    {
      label: contactLabel,
      value: firm => firm.contact_name || firm.email,
      show: firm => (
        <>
          {firm.contact_name || '—'}
          <small>{firm.email}</small>
        </>
      ),
    },
    lastColumn,
  ];
  return (
    <div className="card pick-list">
      <Table tall columns={columns} data={firms} onRowClick={onToggle} emptyMessage={empty} />
    </div>
  );
}
