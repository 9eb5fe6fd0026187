const DEFAULT_LIMIT = 50;

/** A bounded undo and redo stack of whole states, which are kept without copying. */
export class History<State> {
  private stack: State[];
  private index = 0;

  constructor(
    initial: State,
    private readonly limit = DEFAULT_LIMIT,
  ) {
    this.stack = [initial];
  }

  /** Ends the redo branch. */
  push(state: State): void {
    this.stack = [...this.stack.slice(0, this.index + 1), state].slice(-this.limit);
    this.index = this.stack.length - 1;
  }

  get current(): State {
    return this.stack[this.index]!;
  }

  set current(state: State) {
    this.stack[this.index] = state;
  }

  rewrite(change: (state: State) => State): void {
    this.stack = this.stack.map(change);
  }

  canUndo = () => this.index > 0;
  canRedo = () => this.index < this.stack.length - 1;
  undo = (): State | undefined => (this.canUndo() ? this.stack[--this.index] : undefined);
  redo = (): State | undefined => (this.canRedo() ? this.stack[++this.index] : undefined);
}
