import type { ComponentType } from 'react';
import { ONBOARDING_COMPLETED } from '../../../data/onboarding.ts';
import { mailPresetForEmail } from '../../../rules/mail/presets.ts';
import { isCompletedFlag, isSampleOfferOpen } from '../../../rules/projects/first-use.ts';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import { stored } from '../../kit/data/stored.ts';
import { cloud as request } from '../session/cloud.ts';
import type { CloudAuth } from '../session/cloud-auth.tsx';
import type { LocalUser } from '../session/local-auth.tsx';

export interface PromptContext {
  settings: Settings;
  projects: Project[];
  user: LocalUser | null;
  isAdmin: boolean;
  cloud: CloudAuth;
}

export interface PromptProps {
  onClose: () => void;
}

/** Something that the window asks or shows by itself after a start: a welcome, a consent, an offer, a survey. */
interface Prompt {
  isDue(context: PromptContext): boolean | Promise<boolean>;
  /** Milliseconds to wait once it is its turn. */
  delay?: number;
  /** The dialog is fetched only when it is due, so that it adds nothing to the first screen. */
  load(): Promise<ComponentType<PromptProps>>;
}

export const TOUR_COMPLETED = 'hbk:product-tour-completed-v2';
export const SURVEY_SHOWN_AT = 'hbk:nps-shown-at';
const DAY = 86_400_000;

const wasOnboardedHere = () => isCompletedFlag(stored.get<unknown>(ONBOARDING_COMPLETED, ''));
const isOnboarded = (settings: Settings) => wasOnboardedHere() || isCompletedFlag(settings[ONBOARDING_COMPLETED]);

async function isSurveyDue({ cloud: { accessToken } }: PromptContext): Promise<boolean> {
  if (!accessToken || Date.now() - Number(stored.get(SURVEY_SHOWN_AT, 0)) < DAY) return false;
  const answer = await request<{ eligible?: unknown } | null>('/v1/analytics/nps/eligible', { accessToken }).catch(() => null);
  return answer?.eligible === true;
}

/** In the order in which they show when several are due. */
export const PROMPTS: Prompt[] = [
  {
    isDue: ({ settings }) => !isOnboarded(settings),
    load: async () => (await import('./onboarding/wizard.tsx')).OnboardingWizard,
  },
  {
    isDue: ({ settings }) => isOnboarded(settings) && !settings['telemetry_consent_at'],
    load: async () => (await import('./offers.tsx')).CrashReportConsent,
  },
  {
    isDue: ({ settings, projects }) => projects.length === 0 && isSampleOfferOpen(settings),
    delay: 600,
    load: async () => (await import('./offers.tsx')).SampleProjectOffer,
  },
  {
    // The mail account is the whole company's.
    isDue: ({ settings, user, isAdmin }) =>
      isAdmin && mailPresetForEmail(user?.email) !== null && !settings['imap_host'] && settings['mail_link_prompt_dismissed'] !== '1',
    load: async () => (await import('./offers.tsx')).LinkEmailPrompt,
  },
  {
    isDue: ({ cloud }) =>
      wasOnboardedHere() &&
      stored.get<unknown>(TOUR_COMPLETED, '') === '' &&
      (cloud.mode === 'offline' || cloud.status === 'authenticated'),
    delay: 1200,
    load: async () => (await import('./tour.tsx')).ProductTour,
  },
  {
    isDue: isSurveyDue,
    delay: 4000,
    load: async () => (await import('./feedback/survey.tsx')).NpsSurvey,
  },
];
