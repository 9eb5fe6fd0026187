import { createContext, useContext, useState } from 'react';
import { taxPlaceOf } from '../../../../rules/billing/claim-amounts.ts';
import { subtractMoney } from '../../../../rules/values/money.ts';
import { num } from '../../../../rules/values/values.ts';
import { companyMoney, FormField, NumberInput, type OwnProps, Switch, useAppContext } from '../../../kit/index.ts';
import { amountEntryLabels, type Bill, billTotal, netOfBill, splitBill } from './rules.ts';

/** Whether typed amounts include tax. Kept when the dialog closes, since the next bill is mostly of the same kind. */
export const TaxIncluded = createContext<[boolean, (included: boolean) => void]>([false, () => {}]);

const INCLUSIVE = 'Total already includes tax';

/** One typed amount fills the bill's cost, recoverable tax and total. A stored bill keeps its amounts until one is typed. */
export function AmountEntry({ form: { draft, set, errors } }: OwnProps<Bill>) {
  const { project, settings } = useAppContext();
  const place = taxPlaceOf(project, settings);
  const [taxIncluded, setTaxIncluded] = useContext(TaxIncluded);
  const [typed, setTyped] = useState<number | null>();
  const labels = amountEntryLabels(place.province);

  const enter = (amount: number | null | undefined, included: boolean) => {
    setTyped(amount);
    setTaxIncluded(included);
    if (amount === undefined) return;
    const { pst: _pst, ...amounts } = splitBill(amount ?? 0, place, included);
    set(amounts);
  };
  const net = netOfBill(draft, place);
  const pst = typed === undefined ? subtractMoney(num(draft.amount), net) : splitBill(typed ?? 0, place, taxIncluded).pst;
  const stored = (taxIncluded ? billTotal(draft) : net) || null;
  return (
    <div className="stack">
      {!place.isUS && (
        <div className="line">
          <span className="field-label">Amount entry:</span>
          <Switch
            label="Amount entry"
            names={[labels.exclusive, INCLUSIVE]}
            value={taxIncluded ? INCLUSIVE : labels.exclusive}
            onChange={name => enter(typed, name === INCLUSIVE)}
          />
        </div>
      )}
      <div className="fields bill-amounts">
        <FormField
          required
          label={place.isUS ? 'Amount ($)' : taxIncluded ? 'Total (HST incl.) ($)' : 'Net Amount ($)'}
          error={errors.amount}
        >
          <NumberInput live prefix="$" value={typed === undefined ? stored : typed} onChange={amount => enter(amount, taxIncluded)} />
        </FormField>
        {!place.isUS && (
          <FormField label={labels.recoverable} hint={pst > 0 ? `+ PST ${companyMoney(pst)} added to cost (not recoverable)` : undefined}>
            <output>{companyMoney(draft.tax_amount)}</output>
          </FormField>
        )}
        <FormField label="Total incl. tax">
          <output className="strong">{companyMoney(billTotal(draft))}</output>
        </FormField>
      </div>
    </div>
  );
}
