import { Component, type ErrorInfo, type ReactNode } from 'react';
import { DISPLAY_NAME } from '../../../data/product.ts';
import { api } from '../../api.ts';
import { reloadApp } from './reload.ts';

const RETRIES = 3;

/** The top-level error boundary, for render errors outside the modules. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { error?: Error; retryCount: number }> {
  override state: { error?: Error; retryCount: number } = { retryCount: 0 };

  static getDerivedStateFromError(error: unknown) {
    return { error: error instanceof Error ? error : new Error(String(error ?? '')) };
  }

  override componentDidCatch({ message }: Error, info: ErrorInfo) {
    console.error('[ErrorBoundary]', message, info.componentStack);
    const componentStack = info.componentStack?.trim().split('\n').slice(0, 5).join('\n');
    api.logAudit({ action: 'ui_error', changes: JSON.stringify({ message, componentStack }) }).catch(() => {});
  }

  override render() {
    const { error, retryCount } = this.state;
    if (!error) return this.props.children;
    const left = RETRIES - retryCount;
    return (
      <div className="boot-screen">
        <div>
          <small>{DISPLAY_NAME} — unexpected error</small>
          <h1>Something went wrong.</h1>
          <p>
            The app caught an error and stopped rendering this view to protect your data. Your work up to the last save is safe in the local
            database.
          </p>
          <pre>{error.message || 'Unknown error'}</pre>
          {left === 0 && <p>This view keeps crashing after 3 attempts. Please reload the window.</p>}
          <button
            type="button"
            disabled={left === 0}
            title={left === 0 ? 'Disabled after 3 failed retries' : undefined}
            onClick={() => this.setState({ error: undefined, retryCount: retryCount + 1 })}
          >
            Try again{retryCount > 0 && ` (${left} left)`}
          </button>
          <button type="button" onClick={() => void reloadApp()}>
            Reload window
          </button>
        </div>
      </div>
    );
  }
}
