const STEPS = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown']);
const isNumber = (target: EventTarget | null): target is HTMLInputElement => target instanceof HTMLInputElement && target.type === 'number';

/** An amount never changes by accident: the wheel scrolls the page, and arrow keys do nothing in a number field. */
export function guardNumbers(): void {
  document.addEventListener(
    'wheel',
    ({ target }) => {
      if (isNumber(target) && target === document.activeElement) target.blur();
    },
    { capture: true, passive: true },
  );
  document.addEventListener('keydown', event => {
    if (STEPS.has(event.key) && isNumber(event.target)) event.preventDefault();
  });
}
