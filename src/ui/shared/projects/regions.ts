import { US_STATES } from '../../../data/law/us-states.ts';
import { appContext, type Choices, choice, choices, type Field, type Key } from '../../kit/index.ts';

export const US_STATE_CHOICES = choices(Object.keys(US_STATES));

const inUnitedStates = () => appContext().settings['market'] === 'US';

/** The province of an address, or its state when the company works in the United States. */
export const regionField = <Row, F>(key: Key<Row>, provinces: Choices, more?: Partial<Field<Row, F>>): Field<Row, F> =>
  choice(key, 'Province', () => (inUnitedStates() ? US_STATE_CHOICES : provinces).options, {
    caption: () => (inUnitedStates() ? 'State' : 'Province'),
    ...more,
  });
