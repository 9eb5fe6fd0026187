import { choice, option, settingsForm } from '../../kit/index.ts';
import { applyFont, chosenFont, FONTS, getLocale, setLocale, supportedLocales } from '../../shell/index.ts';
import { CURRENCIES, DATE_FORMATS, FIRST_DAYS } from './choices.ts';

export const Appearance = settingsForm('Appearance', {
  help: {
    title: 'Display preferences',
    paragraphs: [
      'The font applies to the whole application as soon as you choose it. Arial is the default; Times New Roman is the serif choice for a traditional document feel.',
      'The currency sets the symbol, CAD $ or USD $, in financial displays and reports.',
      'The date format and the first day of the week record how you prefer dates, calendar views and weekly reports. For now each screen keeps its own date layout.',
    ],
  },
  fields: [
    choice('font_family', 'Font', () => FONTS),
    choice('locale', 'Language / Langue', () => supportedLocales.map(({ id, label }) => option(id, label))),
    // A new installation stores "MMM d, yyyy". Without the comma it matches the first option.
    choice('date_format', 'Date Format', DATE_FORMATS, { write: format => String(format).replace(',', '') }),
    choice('currency', 'Currency', CURRENCIES),
    choice('first_day_of_week', 'First Day of Week', FIRST_DAYS),
  ],
  defaults: () => ({ font_family: chosenFont(), locale: getLocale(), date_format: 'MMM d yyyy', currency: 'CAD', first_day_of_week: '0' }),
  now: { font_family: applyFont, locale: setLocale },
  unsent: ['locale'],
});
