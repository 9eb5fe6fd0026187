type Settings = Record<string, string | null | undefined>;

/** The settings hold the flag as "true", the interface store as "1"; either counts in either. */
export const isCompletedFlag = (flag: unknown): boolean => ['1', 'true'].includes(String(flag));

/** The sample project is offered until it was loaded or declined. */
export const isSampleOfferOpen = (settings: Settings): boolean =>
  settings['sample_project_seeded'] !== '1' && !settings['sample_project_dismissed_at'];
