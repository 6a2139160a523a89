import { Component, type ErrorInfo, type ReactNode } from 'react';
import { useOptionalAppServices } from './AppServicesProvider.tsx';
import { noticeTexts } from './notices/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { pageReloader } from './late-parts/index.ts';
import './ErrorBoundary.css';

const LOGGED_MESSAGE_MAX_LENGTH = 300;

export interface ErrorBoundaryProps {
  /** The children get another try when it changes. */
  resetKey: string;
  /** Shown in place of what failed, where the rest of the page is still of use. */
  fallback?: ReactNode;
  children: ReactNode;
}

interface ErrorBoundaryState {
  error?: Error;
}

/** Shows a way on when something inside can't be drawn. What stands around it goes on working. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = {};

  static getDerivedStateFromError(thrown: unknown): ErrorBoundaryState {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown));
    return { error };
  }

  override componentDidCatch(_thrown: unknown, { componentStack }: ErrorInfo): void {
    const { error } = this.state;
    if (error) console.error(logEntry(error, componentStack ?? ''));
  }

  override componentDidUpdate(previous: ErrorBoundaryProps, { error }: ErrorBoundaryState): void {
    // An error that came together with the new key belongs to the new page.
    const isOld = error !== undefined && error === this.state.error;
    // oxlint-disable-next-line react/no-did-update-set-state -- only after an error, and once
    if (isOld && previous.resetKey !== this.props.resetKey) this.setState({ error: undefined });
  }

  override render(): ReactNode {
    const { error } = this.state;
    if (!error) return this.props.children;
    return this.props.fallback ?? <RefreshPanel error={error} />;
  }
}

function RefreshPanel({ error }: { error: Error }) {
  const t = useT();
  const app = useOptionalAppServices();
  return (
    <div className="err-panel" role="alert">
      <h2>{t(noticeTexts.needsRefresh)}</h2>
      <p title={error.message}>{error.message.replace(/\s+/g, ' ')}</p>
      <div className="err-actions">
        <Button variant="plain" onClick={() => pageReloader.reload()}>
          {t(noticeTexts.refresh)}
        </Button>
        {app && (
          <Button variant="plain" onClick={() => app.navigation.goTo('/')}>
            {t(noticeTexts.backHome)}
          </Button>
        )}
      </div>
    </div>
  );
}

/** Only the places in the stack: its first lines repeat the message, however long that is. */
function logEntry({ message, stack = '' }: Error, componentStack: string): string {
  const shown =
    message.length > LOGGED_MESSAGE_MAX_LENGTH
      ? `${message.slice(0, LOGGED_MESSAGE_MAX_LENGTH)}…`
      : message;
  const frames = stack.split('\n').filter((line) => /^\s*at /.test(line));
  return [`[ErrorBoundary] ${shown}`, `componentStack:${componentStack}`, 'stack:', ...frames].join(
    '\n',
  );
}
