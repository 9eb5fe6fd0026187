import { FormField, PAPER_SIZES, Select, Switch } from '../../kit/index.ts';
import type { PageSetup, PaperSize } from '../../kit/print/paper.ts';

export const DEFAULT_PAGE_SETUP: PageSetup = { paper: 'letter', landscape: false };

/** Paper size and orientation, for a print dialog. */
export const PaperOptions = ({ value, onChange }: { value: PageSetup; onChange: (setup: PageSetup) => void }) => (
  <div className="fields">
    <FormField label="Paper Size">
      <Select value={value.paper} onChange={event => onChange({ ...value, paper: event.target.value as PaperSize })}>
        {PAPER_SIZES.map(size => (
          <option key={size.value} value={size.value}>
            {size.label}
          </option>
        ))}
      </Select>
    </FormField>
    <div className="field">
      <span className="field-label">Orientation</span>
      <div className="line">
        <Switch
          label="Orientation"
          names={['Portrait', 'Landscape']}
          value={value.landscape ? 'Landscape' : 'Portrait'}
          onChange={name => onChange({ ...value, landscape: name === 'Landscape' })}
        />
      </div>
    </div>
  </div>
);
