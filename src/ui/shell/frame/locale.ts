import { useSyncExternalStore } from 'react';
import { onEvent } from '../navigation/events.ts';
import { type TextKey, texts } from './texts.ts';

export const supportedLocales = [
  { id: 'en', label: 'English' },
  { id: 'fr-CA', label: 'Français (Canada)' },
] as const;
export type Locale = (typeof supportedLocales)[number]['id'];

const KEY = 'hbk:locale';
const known = (id: unknown): Locale => supportedLocales.find(locale => locale.id === id)?.id ?? 'en';

let current: Locale = 'en';
const subscribers = new Set<() => void>();

export const getLocale = (): Locale => current;

export function setLocale(id: string): void {
  const locale = known(id);
  if (locale === current) return;
  current = locale;
  document.documentElement.lang = locale;
  try {
    localStorage.setItem(KEY, locale);
  } catch {
    // The language then lasts as long as the window.
  }
  for (const redraw of [...subscribers]) redraw();
}

/** Called once, before anything is drawn. */
export function startLocale(): void {
  try {
    current = known(localStorage.getItem(KEY));
  } catch {
    current = 'en';
  }
  document.documentElement.lang = current;
  onEvent('settings:changed', ({ locale }) => {
    if (locale) setLocale(String(locale));
  });
}

export type Translate = (key: TextKey, values?: Record<string, unknown>) => string;

/** The text in the current language, else in English, else the key itself. */
export const translate: Translate = (key, values) => {
  const [english, french] = texts[key] ?? [key, key];
  const text = (current === 'fr-CA' && french) || english;
  return values ? text.replace(/\{(\w+)\}/g, (_mark, name: string) => String(values[name] ?? '')) : text;
};

/** `translate`, in a component that is drawn again when the language changes. */
export function useTranslation(): Translate {
  useSyncExternalStore(subscribe, getLocale);
  return translate;
}

function subscribe(redraw: () => void): () => void {
  subscribers.add(redraw);
  return () => void subscribers.delete(redraw);
}
