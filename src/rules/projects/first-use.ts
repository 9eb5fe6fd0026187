type Settings = Record<string, string | null | undefined>;

/** The settings store the flag as "true" and local storage as "1"; both are accepted in both. */
export const isCompletedFlag = (flag: unknown): boolean => ['1', 'true'].includes(String(flag));

/** The sample project is offered until it was loaded or declined. */
export const isSampleOfferOpen = (settings: Settings): boolean =>
  settings['sample_project_seeded'] !== '1' && !settings['sample_project_dismissed_at'];
