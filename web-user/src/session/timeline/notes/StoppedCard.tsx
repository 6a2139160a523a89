import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon } from '#kit/ui/index.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import './StoppedCard.css';

export interface StoppedCardProps {
  className?: string;
  children: ReactNode;
}

/** Says that something didn't work, and offers the way on. By ear, `RunStatus` tells it once. */
export function StoppedCard({ className, children }: StoppedCardProps) {
  const t = useT();
  return (
    <div className={classNames('tl-err', className)}>
      <div className="tl-err-head">
        <Icon name="info" />
        <b>{t(texts.stepFailed)}</b>
      </div>
      {children}
    </div>
  );
}

/** Takes its place once the work has gone on. */
export function RecoveredCard({ className }: { className?: string }) {
  const t = useT();
  return (
    <div className={classNames('tl-err', 'ok', className)}>
      <div className="tl-err-head">
        <Icon name="okcircle" />
        <b>{t(texts.recovered)}</b>
      </div>
      <p>{t(texts.recoveredHint)}</p>
    </div>
  );
}
