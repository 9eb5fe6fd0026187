/**
 * How the templates and rates of this folder are written, so that a person of the trade can read and correct them.
 * A priced line is indented. Two or more spaces part its columns: name, unit, labour and material per unit, remarks.
 *
 *     # Concrete  #475569                                        the trade and its colour
 *     ## Slab on Grade — Standard                                a template, with what it is on the next line
 *     Reinforced concrete slab on grade with vapour barrier
 *     SOG1  Slab on Grade  sqft                                  an assembly: tag, name, unit
 *       Edge Formwork  lf  4.50  1.20  waste 5, untaxed
 *
 * Remarks of a template's line: `waste 5` (percent; also `material waste` and `labour waste`), `follows` (its quantity is
 * that of the assembly), `pieces 10` (sold in lengths of so many feet), `group "Framing"`, `note "…"`, `untaxed`,
 * `equipment`, `allowance`, and how a wall's length and height give the quantity: `area ×2`, `length ×2`,
 * `length_div ÷10`, `stud_lf at 16 in`.
 */
export interface PricedLine {
  name: string;
  unit: string;
  /** Labour and material, in dollars per unit. */
  lab: number;
  mat: number;
  remarks: string;
}

interface PriceList {
  heading: string[];
  lines: PricedLine[];
}

export interface TemplateComponent extends Omit<PricedLine, 'remarks'> {
  description?: string;
  /** Percents. An explicit material wastage applies even when it is 0. */
  waste?: number;
  matWaste?: number;
  labWaste?: number;
  taxApplicable?: false;
  /** The quantity is that of the assembly. */
  inherit?: true;
  /** Feet of a stock piece. */
  pcs?: number;
  /** The group of lines within the assembly. */
  sub?: string;
  calcMode?: string;
  calcFactor?: number;
  /** Inches on centre. */
  studSpc?: number;
  isEquipment?: true;
  isAllowance?: true;
}

interface TemplateAssembly {
  tag: string;
  name: string;
  unit: string;
  components: TemplateComponent[];
}

export interface TradeTemplate {
  trade: string;
  color: string;
  name: string;
  description: string;
  assemblies: TemplateAssembly[];
}

const columns = (line: string) => line.trim().split(/ {2,}/);

function readPriced(line: string): PricedLine {
  const [name, unit, labour, material, remarks = '', ...more] = columns(line);
  const [lab, mat] = [Number(labour), Number(material)];
  if (!name || !unit || !(lab >= 0) || !(mat >= 0) || more.length > 0) throw new Error(`Not a priced line: ${line.trim()}`);
  return { name, unit, lab, mat, remarks };
}

/** Priced lines under the headings that stand above them. */
export function readPriceLists(text: string): PriceList[] {
  const lists: PriceList[] = [];
  for (const line of text.split('\n').filter(written => written.trim())) {
    if (!line.startsWith(' ')) lists.push({ heading: columns(line), lines: [] });
    else lists.at(-1)!.lines.push(readPriced(line));
  }
  return lists;
}

const REMARKS: Record<string, (number: number, label: string) => Partial<TemplateComponent>> = {
  waste: waste => ({ waste }),
  'material waste': matWaste => ({ matWaste }),
  'labour waste': labWaste => ({ labWaste }),
  follows: () => ({ inherit: true }),
  pieces: pcs => ({ pcs }),
  group: (_, sub) => ({ sub }),
  note: (_, description) => ({ description }),
  untaxed: () => ({ taxApplicable: false }),
  equipment: () => ({ isEquipment: true }),
  allowance: () => ({ isAllowance: true }),
  area: calcFactor => ({ calcMode: 'area', calcFactor }),
  length: calcFactor => ({ calcMode: 'length', calcFactor }),
  length_div: calcFactor => ({ calcMode: 'length_div', calcFactor }),
  stud_lf: studSpc => ({ calcMode: 'stud_lf', studSpc }),
};

function readRemark(remark: string): Partial<TemplateComponent> {
  const [, word = '', label = '', number] = /^([a-z_ ]+?)(?: "(.*)"| (?:×|÷|at )?([\d.]+)(?: in)?)?$/.exec(remark) ?? [];
  const meaning = REMARKS[word];
  if (!meaning) throw new Error(`Not a remark of a template's line: ${remark}`);
  return meaning(Number(number), label);
}

export function readComponent({ remarks, ...line }: PricedLine): TemplateComponent {
  const parts = remarks.match(/[^\s,"](?:[^,"]|"[^"]*")*/g) ?? [];
  return Object.assign({}, line, ...parts.map(readRemark));
}

export function readTemplates(text: string): TradeTemplate[] {
  const templates: TradeTemplate[] = [];
  let [trade, color] = ['', ''];
  for (const { heading, lines } of readPriceLists(text)) {
    const template = templates.at(-1);
    const [first = '', name = '', unit = ''] = heading;
    if (first.startsWith('# ')) [trade, color] = [first.slice(2), name];
    else if (first.startsWith('## ')) templates.push({ trade, color, name: first.slice(3), description: '', assemblies: [] });
    else if (!template!.description) template!.description = first;
    else template!.assemblies.push({ tag: first, name, unit, components: lines.map(readComponent) });
  }
  return templates;
}
