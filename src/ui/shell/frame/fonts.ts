import { stored } from '../../kit/data/stored.ts';

const SANS = 'Arial, Arimo, sans-serif';
const sans = (name: string) => `"${name}", ${SANS}`;

/** Typefaces that the interface can be set in; each falls back on what the computer has. */
export const FONTS = [
  { value: 'arial', label: 'Arial (default)', group: 'Sans-serif', stack: SANS },
  { value: 'calibri', label: 'Calibri', group: 'Sans-serif', stack: sans('Calibri') },
  { value: 'segoe', label: 'Segoe UI', group: 'Sans-serif', stack: sans('Segoe UI') },
  { value: 'verdana', label: 'Verdana', group: 'Sans-serif', stack: sans('Verdana') },
  { value: 'tahoma', label: 'Tahoma', group: 'Sans-serif', stack: sans('Tahoma') },
  { value: 'roboto', label: 'Roboto', group: 'Sans-serif', stack: sans('Roboto') },
  { value: 'opensans', label: 'Open Sans', group: 'Sans-serif', stack: sans('Open Sans') },
  { value: 'inter', label: 'Inter', group: 'Sans-serif', stack: sans('Inter') },
  { value: 'times', label: 'Times New Roman', group: 'Serif', stack: '"Times New Roman", "Liberation Serif", serif' },
  { value: 'georgia', label: 'Georgia', group: 'Serif', stack: 'Georgia, "Liberation Serif", serif' },
  { value: 'consolas', label: 'Consolas', group: 'Monospace', stack: 'Consolas, "Liberation Mono", monospace' },
  { value: 'courier', label: 'Courier New', group: 'Monospace', stack: '"Courier New", "Liberation Mono", monospace' },
] as const;

const KEY = 'hbk_font_family';

function show(id: string): string {
  const font = FONTS.find(({ value }) => value === id) ?? FONTS[0];
  const root = document.documentElement;
  root.dataset['font'] = font.value;
  root.style.setProperty('--font', font.stack);
  return font.value;
}

/** Sets the whole interface in a font, now and at the next start. */
export const applyFont = (id: string): void => stored.set(KEY, show(id));

export const chosenFont = (): string => String(stored.get<unknown>(KEY, 'arial'));

export const startFont = (): void => void show(chosenFont());
