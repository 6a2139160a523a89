import type { ReactNode } from 'react';
import { commonWords } from '../text/commonWords.ts';
import { useT } from '../text/useT.ts';
import { AnyText } from './AnyText.tsx';
import './Banner.css';
import { Button } from './Button.tsx';
import { failureText } from './errorMessage.ts';
import { Status } from './Status.tsx';

export interface BannerProps {
  tone?: 'info' | 'success' | 'warning' | 'danger';
  /** It always stands there, and is no news. */
  isLasting?: boolean;
  children: ReactNode;
  action?: ReactNode;
}

/** A message that stands in the page, above or in place of what it is about. */
export function Banner({ tone = 'info', isLasting, children, action }: BannerProps) {
  const className = `qd-banner qd-banner--${tone}`;
  const content = (
    <>
      <div className="qd-banner__body">
        <AnyText>{children}</AnyText>
      </div>
      {action}
    </>
  );
  if (isLasting) return <div className={className}>{content}</div>;
  return (
    <Status as="div" isAlert={tone === 'danger'} className={className}>
      {content}
    </Status>
  );
}

export interface ErrorBannerProps {
  /** Nothing is drawn without one. */
  error: unknown;
  onRetry?: () => void;
  format?: (error: unknown) => string;
}

export function ErrorBanner({ error, onRetry, format = failureText }: ErrorBannerProps) {
  const t = useT();
  if (error === undefined || error === null) return null;

  return (
    <Banner
      tone="danger"
      action={
        onRetry && (
          <Button variant="plain" size="sm" onClick={() => onRetry()}>
            {t(commonWords.retry)}
          </Button>
        )
      }
    >
      {format(error)}
    </Banner>
  );
}
