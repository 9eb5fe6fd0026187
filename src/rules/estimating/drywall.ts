import type { Trade } from './tree.ts';

const DRYWALL_NAME =
  /drywall|gyp|partition|demising|interior\s*fram|stud\s*wall|metal\s*fram|shaft\s*wall|gwb|wallboard|sheetrock|new\s*trade|framing|^wall/i;

/** Whether a scope gets the wall tools: its explicit setting, else guessed from its name. */
export const isDrywallTrade = (trade: Partial<Pick<Trade, 'is_drywall' | 'name'>> | undefined): boolean =>
  trade?.is_drywall === 1 || (trade?.is_drywall == null && DRYWALL_NAME.test(trade?.name ?? ''));

const words = (list: string) => new RegExp(`\\b(?:${list.replaceAll(' ', '\\s*')})\\b`, 'i');

/** In order: "drywall mud" is mud, not board. */
const WASTAGE_BY_NAME: [RegExp, number][] = [
  [words('mud|joint compound|plaster|level [1-5]'), 12],
  [words('insulation|batt|roxul|safe.?n.?sound|r-?\\d+'), 10],
  [words('tape|mesh tape|fiberglass tape|screw|fastener|nail|anchor'), 5],
  [words('sealant|caulk|firestop|fire caulk|acoustic seal|corner bead|j-?trim|l-?trim|control joint|reveal|expansion'), 8],
  [words('stud|track|runner|furring|hat channel|rc-?\\d?|resilient'), 5],
  [words('gypsum|drywall|board|densglass|glasroc|shaftliner|cement board|durock|hardie'), 7],
];

/** The material wastage, in percent, that a new line of a drywall scope starts with. */
export const defaultDrywallWastage = (name: string | null | undefined): number | undefined =>
  WASTAGE_BY_NAME.find(([pattern]) => pattern.test(name ?? ''))?.[1];
