/** A grid of cell contents and their values. Values are calculated on demand and cached; every change clears the cache. */
import { type AstExpression, type CallExpression, parse, parseA1Ref, tokenize } from '@borgar/fx';
import { callFunction } from './functions.ts';
import {
  COMPARISONS,
  compare,
  elementwise,
  errors,
  isError,
  type Matrix,
  type Operand,
  readEntry,
  single,
  toNumber,
  toText,
  Uncomputable,
  type Value,
  withoutNoise,
} from './values.ts';

/** A text that begins with "=" is a formula. */
export type Content = string | number | boolean;

/** Counted from 0. */
export interface Address {
  row: number;
  col: number;
}

/** Inclusive on all sides. */
export interface Area {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

export const isFormula = (content: Content): content is `=${string}` => typeof content === 'string' && content.startsWith('=');

export function parseFormula(formula: string): AstExpression | undefined {
  try {
    return parse(tokenize(formula));
  } catch {
    return undefined;
  }
}

/** Amounts that cancel out give exactly 0, without a floating-point remainder. */
const add = (a: number, b: number) => (withoutNoise(a) === -withoutNoise(b) ? 0 : a + b);

const ARITHMETIC: Record<string, (a: number, b: number) => Value> = {
  '+': add,
  '-': (a, b) => add(a, -b),
  '*': (a, b) => a * b,
  '/': (a, b) => (b === 0 ? errors.div0 : a / b),
  '^': (a, b) => a ** b,
};

/** The others join or intersect references, which is not supported. */
const isValueOperator = (operator: string) => operator in ARITHMETIC || operator in COMPARISONS || operator === '&';

function applyOperator(operator: string, a: Value, b: Value): Value {
  if (operator in ARITHMETIC) return ARITHMETIC[operator](toNumber(a), toNumber(b));
  if (operator in COMPARISONS) return COMPARISONS[operator](compare(a, b));
  return toText(a) + toText(b);
}

const UNARY_OPERATORS: Record<string, (value: Value) => Value> = {
  '+': value => value,
  '-': value => 0 - toNumber(value),
  '%': value => toNumber(value) / 100,
};

/** Recursion limit for formulas that refer to one another. A longer chain is calculated in pieces, from its far end. */
const MAX_DEPTH = 100;
/** A larger range is cut off at the edge of the grid, like whole rows and columns. */
const MAX_RANGE_CELLS = 10_000;

export class SheetEngine {
  readonly #contents: Content[][];
  readonly #cols: number;
  readonly #formulas = new Map<string, AstExpression | undefined>();
  readonly #areas = new Map<string, Area>();
  /** Cache of the values that formulas read from cells, by `#keyOf`. */
  readonly #values = new Map<number, Value | Uncomputable>();
  readonly #inProgress = new Set<number>();

  constructor(contents: readonly (readonly Content[])[]) {
    this.#contents = contents.map(row => [...row]);
    this.#cols = contents[0]?.length ?? 0;
  }

  getCellContent({ row, col }: Address): Content {
    return this.#contents[row]?.[col] ?? '';
  }

  setCellContent({ row, col }: Address, content: Content): void {
    if (this.#contents[row]?.[col] === undefined) return;
    this.#contents[row][col] = content;
    this.#values.clear();
  }

  /** A date, an amount or a percentage stays the text that was typed; formulas read it as its number. */
  getCellValue(address: Address): Value {
    const content = this.getCellContent(address);
    if (isFormula(content)) return this.#resolve(address);
    if (typeof content !== 'string') return content;
    const entry = readEntry(content);
    return entry && !entry.format ? entry.number : content || null;
  }

  #keyOf = ({ row, col }: Address) => row * this.#cols + col;

  #resolve(address: Address): Value {
    const pending = [address];
    while (pending.length > 0) {
      const next = pending.at(-1)!;
      this.#inProgress.delete(this.#keyOf(next));
      try {
        this.#read(next, 0);
        pending.pop();
      } catch (thrown) {
        if (thrown instanceof Uncomputable) pending.pop();
        else {
          // The chain was too long: `thrown` is the cell to work out first.
          this.#inProgress.add(this.#keyOf(next));
          pending.push(thrown as Address);
        }
      }
    }
    const value = this.#values.get(this.#keyOf(address)) ?? null;
    return value instanceof Uncomputable ? value.error : value;
  }

  #read(address: Address, depth: number): Value {
    const content = this.getCellContent(address);
    if (typeof content !== 'string') return content;
    if (content === '') return null;
    const key = this.#keyOf(address);
    let value = this.#values.get(key);
    if (value === undefined) {
      value = isFormula(content) ? this.#calculate(content, address, depth) : (readEntry(content)?.number ?? content);
      this.#values.set(key, value);
    }
    if (value instanceof Uncomputable) throw value;
    return value;
  }

  #calculate(formula: string, address: Address, depth: number): Value | Uncomputable {
    const key = this.#keyOf(address);
    if (this.#inProgress.has(key)) throw new Uncomputable(errors.ref);
    if (depth > MAX_DEPTH) throw address;
    if (!this.#formulas.has(formula)) this.#formulas.set(formula, parseFormula(formula));
    const tree = this.#formulas.get(formula);
    this.#inProgress.add(key);
    try {
      if (!tree) return new Uncomputable(errors.error);
      const result = this.#evaluate(tree, address, depth + 1);
      // Several values do not spill into the neighbouring cells.
      return Array.isArray(result) && result.flat().length > 1 ? new Uncomputable(errors.value) : single(result);
    } catch (thrown) {
      if (thrown instanceof Uncomputable) return thrown;
      if (isError(thrown)) return new Uncomputable(errors.error);
      throw thrown;
    } finally {
      this.#inProgress.delete(key);
    }
  }

  /** A null node is an argument that was left out. */
  #evaluate(node: AstExpression | null, cell: Address, depth: number): Operand {
    if (node === null) return null;
    const operands = (nodes: readonly (AstExpression | null)[]) => nodes.map(operand => this.#evaluate(operand, cell, depth));
    switch (node.type) {
      case 'Literal':
        return node.value;
      case 'ErrorLiteral':
        return Object.values(errors).find(error => error.message === node.value.toUpperCase()) ?? errors.error;
      case 'ReferenceIdentifier':
        return this.#range(node.value, address => this.#read(address, depth));
      case 'ArrayExpression':
        return node.elements.map(row => operands(row).map(single));
      case 'UnaryExpression':
        if (!(node.operator in UNARY_OPERATORS)) throw new Uncomputable(errors.error);
        return elementwise(operands(node.arguments), UNARY_OPERATORS[node.operator]);
      case 'BinaryExpression':
        if (!isValueOperator(node.operator)) throw new Uncomputable(errors.error);
        return elementwise(operands(node.arguments), (a, b) => applyOperator(node.operator, a, b));
      case 'CallExpression':
        return this.#call(node, cell, depth);
      default:
        throw new Uncomputable(errors.name);
    }
  }

  #call({ callee, arguments: args }: CallExpression, cell: Address, depth: number): Operand {
    const name = callee.type === 'Identifier' ? callee.name.toUpperCase().replace(/^(_XL(FN|WS)\.)+/, '') : '';
    // ROW, COLUMN and SUBTOTAL need the addresses of a range, not only its values.
    if (name === 'ROW' || name === 'COLUMN') {
      const numberOf = ({ row, col }: Address) => (name === 'ROW' ? row : col) + 1;
      if (!args[0]) return numberOf(cell);
      const numbers = args[0].type === 'ReferenceIdentifier' ? this.#range(args[0].value, numberOf) : errors.value;
      return isError(numbers) ? numbers : name === 'ROW' ? numbers.map(([first]) => [first]) : [numbers[0]];
    }
    const unlessSubtotal = (address: Address) =>
      /^=.*\bSUBTOTAL\(/is.test(String(this.getCellContent(address))) ? null : this.#read(address, depth);
    return callFunction(
      name,
      args.map(arg =>
        name === 'SUBTOTAL' && arg?.type === 'ReferenceIdentifier'
          ? this.#range(arg.value, unlessSubtotal)
          : this.#evaluate(arg, cell, depth),
      ),
    );
  }

  #range(reference: string, read: (address: Address) => Value): Matrix {
    let area = this.#areas.get(reference);
    if (!area) {
      area = this.#areaOf(reference);
      this.#areas.set(reference, area);
    }
    const matrix: Matrix = [];
    for (let row = area.top; row <= area.bottom; row++) {
      const values: Value[] = [];
      for (let col = area.left; col <= area.right; col++) values.push(read({ row, col }));
      matrix.push(values);
    }
    return matrix;
  }

  /** There are no other sheets and no named ranges. */
  #areaOf(reference: string): Area {
    const parsed = parseA1Ref(reference);
    if (!parsed || !('range' in parsed)) throw new Uncomputable(errors.name);
    if (parsed.context?.length) throw new Uncomputable(errors.ref);
    const { range } = parsed;
    const [top, left] = [range.top ?? 0, range.left ?? 0];
    const [bottom, right] = [range.bottom ?? Number.POSITIVE_INFINITY, range.right ?? Number.POSITIVE_INFINITY];
    if ((bottom - top + 1) * (right - left + 1) <= MAX_RANGE_CELLS) return { top, left, bottom, right };
    return {
      top,
      left,
      bottom: Math.max(top, Math.min(bottom, this.#contents.length - 1)),
      right: Math.max(left, Math.min(right, this.#cols - 1)),
    };
  }
}
