import { ActionButton, Banner, readAgain } from '../../kit/index.ts';

export const NotLoaded = ({ what, error }: { what: string; error: string | undefined }) =>
  error && (
    <Banner tone="red" role="alert">
      <span className="cut">
        Could not load {what}: {error}
      </span>
      <ActionButton tone="quiet" label="Retry" run={readAgain} />
    </Banner>
  );
