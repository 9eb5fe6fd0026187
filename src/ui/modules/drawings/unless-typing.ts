import { isTyping } from '../../kit/index.ts';

/** For `useKeys`: leaves every key to a field that has the focus, also Ctrl+Z, the arrows and Escape. */
export const unlessTyping = (commands: Record<string, () => unknown>) =>
  Object.fromEntries(Object.entries(commands).map(([key, run]) => [key, (event: KeyboardEvent) => !isTyping(event.target) && run()]));
