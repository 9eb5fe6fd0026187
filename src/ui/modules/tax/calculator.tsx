import { type SyntheticEvent, useState } from 'react';
import { Card, companyMoney, FormField, NumberInput, Select, toast } from '../../kit/index.ts';
import type { Market } from './rules.ts';

function Result({ market, amount, code }: { market: Market; amount: number; code: string }) {
  const { parts, total } = market.taxOn(amount, code);
  const lines: [label: string, amount: number][] = [
    ['Base amount', amount],
    ...parts.map((part): [string, number] => [part.name, part.amount]),
    ['Total tax', total],
    ['Total (incl. tax)', amount + total],
  ];
  return (
    <dl className="result">
      {lines.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{companyMoney(value)}</dd>
        </div>
      ))}
    </dl>
  );
}

export function QuickTaxCalculator({ market, jurisdiction }: { market: Market; jurisdiction: string }) {
  const [{ amount, code, calculated }, setState] = useState({ amount: null as number | null, code: jurisdiction, calculated: false });
  const calculate = (event: SyntheticEvent) => {
    event.preventDefault();
    if (amount === null || amount <= 0) toast.error('Enter a valid amount');
    else setState({ amount, code, calculated: true });
  };
  return (
    <Card title="Quick Tax Calculator">
      <form className="stack" onSubmit={calculate}>
        <div className="line inputs">
          <FormField label="Amount ($)">
            <NumberInput
              live
              placeholder="0.00"
              decimals={2}
              value={amount}
              onChange={typed => setState({ amount: typed, code, calculated: false })}
            />
          </FormField>
          <FormField label={market.jurisdictionWord}>
            <Select value={code} onChange={event => setState({ amount, code: event.target.value, calculated: false })}>
              {market.jurisdictions.map(place => (
                <option key={place.code} value={place.code}>
                  {place.code} — {place.choice}
                </option>
              ))}
            </Select>
          </FormField>
          <button type="submit" className="button">
            Calculate Tax
          </button>
        </div>
        {calculated && amount !== null && <Result {...{ market, amount, code }} />}
      </form>
    </Card>
  );
}
