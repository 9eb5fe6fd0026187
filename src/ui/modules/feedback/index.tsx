import { Activity, CloudOff, Lock, MessageSquareHeart, RefreshCw, Star, TriangleAlert, Users } from 'lucide-react';
import { type ComponentProps, useCallback, useEffect, useState } from 'react';
import { ActionButton, Card, choices, EmptyState, Figures, figure, Heading, StatusBadge } from '../../kit/index.ts';
import { ApiError, cloud, cloudErrorText, cloudText, useAuth } from '../../shell/index.ts';
import { type FeedbackEntry, npsTone, readFeedback } from './rules.ts';
import './feedback.css';

const CATEGORIES = choices({
  bug: ['Bug', 'red'],
  feature_request: ['Feature', 'purple'],
  praise: ['Praise', 'green'],
  pricing: ['Pricing', 'yellow'],
  compliance: ['Compliance', 'blue'],
  other: ['Other', 'gray'],
});

type UsageSummary = Partial<Record<'active_users_7d' | 'active_users_30d' | 'events_7d' | 'nps_avg_90d', unknown>>;

const Unavailable = (props: ComponentProps<typeof EmptyState>) => (
  <div className="screen">
    <Heading title="Team Feedback" />
    <EmptyState {...props} />
  </div>
);

export default function FeedbackModule() {
  const { mode, status, user, accessToken } = useAuth();
  if (mode === 'offline') {
    return (
      <Unavailable
        icon={<CloudOff />}
        title="Team feedback is a cloud feature"
        message="Centralised feedback collection from your whole team requires a cloud account."
      />
    );
  }
  if (status !== 'authenticated') return <Unavailable icon={<CloudOff />} title="Sign in to view team feedback." />;
  if (user?.role === 'owner' || user?.role === 'admin') return <TeamFeedbackViewer accessToken={accessToken} />;
  return (
    <Unavailable
      icon={<Lock />}
      title="Restricted"
      message={`Only owners and admins can read team feedback. Your role: ${user?.role || '—'}`}
    />
  );
}

/** Loads when the screen opens and on demand. `useRead` would ask the cloud again after every local write. */
function useTeamFeedback(accessToken: string | null) {
  const [state, setState] = useState<{ entries: FeedbackEntry[]; summary?: UsageSummary; error?: string; loading: boolean }>({
    entries: [],
    loading: true,
  });
  const load = useCallback(async () => {
    setState(current => ({ ...current, loading: true, error: undefined }));
    try {
      const [feedback, summary] = await Promise.all([
        cloud('/v1/feedback/recent', { accessToken }),
        cloud<UsageSummary | null>('/v1/analytics/usage-summary', { accessToken }).catch(() => null),
      ]);
      setState(current => ({ entries: readFeedback(feedback), summary: summary ?? current.summary, loading: false }));
    } catch (failure) {
      const error = (failure instanceof ApiError ? failure.reason : cloudErrorText(failure)) || 'Could not load feedback';
      setState(current => ({ ...current, loading: false, error }));
    }
  }, [accessToken]);
  useEffect(() => void load(), [load]);
  return { ...state, load };
}

const usageFigures = (summary: UsageSummary) => [
  figure('Active 7d', cloudText(summary.active_users_7d) || '—', { icon: <Users />, tone: 'gray' }),
  figure('Active 30d', cloudText(summary.active_users_30d) || '—', { icon: <Users />, tone: 'gray' }),
  figure('Events 7d', cloudText(summary.events_7d) || '—', { icon: <Activity />, tone: 'gray' }),
  figure('NPS avg (90d)', cloudText(summary.nps_avg_90d) || '—', { icon: <Star />, tone: npsTone(summary.nps_avg_90d) }),
];

function TeamFeedbackViewer({ accessToken }: { accessToken: string | null }) {
  const { entries, summary, error, loading, load } = useTeamFeedback(accessToken);
  const [filter, setFilter] = useState('all');
  const inCategory = (id: string | number) => entries.filter(({ category }) => id === 'all' || category === id);
  const chips = [{ value: 'all', label: 'All' }, ...CATEGORIES.options.filter(({ value }) => inCategory(value).length > 0)];
  const shown = inCategory(filter);
  return (
    <div className="screen team-feedback" data-company-wide>
      <Heading title="Team Feedback" line="Everything your team has sent via the feedback button. Goes to your administrator.">
        <ActionButton label="Refresh" icon={<RefreshCw />} disabled={loading} run={load} />
      </Heading>
      {summary && <Figures of={usageFigures(summary)} />}
      <div className="line">
        {chips.map(({ value, label }) => (
          <button key={value} type="button" className="button" aria-pressed={value === filter} onClick={() => setFilter(String(value))}>
            {`${label} ${inCategory(value).length}`}
          </button>
        ))}
      </div>
      {loading ? (
        <p className="quiet" role="status">
          Loading…
        </p>
      ) : error ? (
        <EmptyState
          icon={<TriangleAlert />}
          title="Couldn't load feedback"
          message={error}
          action={<ActionButton label="Retry" run={load} />}
        />
      ) : shown.length === 0 ? (
        <EmptyState
          icon={<MessageSquareHeart />}
          title="No feedback yet"
          message="Your team submits feedback via the floating button at bottom-right of any screen."
        />
      ) : (
        shown.map((entry, index) => <FeedbackItemCard key={index} {...entry} />)
      )}
    </div>
  );
}

const FeedbackItemCard = ({ category, time, message, footer }: FeedbackEntry) => (
  <Card>
    <article className="stack">
      <div className="line">
        <StatusBadge of={CATEGORIES} status={CATEGORIES.options.some(({ value }) => value === category) ? category : 'other'} />
        <span className="quiet">{time}</span>
      </div>
      {message && <p className="lines-kept">{message}</p>}
      {footer.length > 0 && <p className="quiet small">{footer.join(' · ')}</p>}
    </article>
  </Card>
);
