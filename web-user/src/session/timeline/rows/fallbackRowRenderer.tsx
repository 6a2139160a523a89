import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import type { ReactNode } from 'react';
import { MarkdownBlocks, type MarkdownRefs } from '#kit/markdown/index.ts';
import type { Translate } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import { timelineBaseTexts as texts } from '../timelineBaseTexts.ts';
import { AnswerText } from './AnswerText.tsx';
import './fallbackRowRenderer.css';

/** Draws the kinds of rows that have no renderer of their own, above all answers. */
export function fallbackRowRenderer(
  row: TimelineRow,
  t: Translate,
  refs?: MarkdownRefs,
): ReactNode {
  switch (row.kind) {
    case 'answerChunk':
      return (
        <AnswerText index={row.index}>
          <MarkdownBlocks raw={row.markdown} hash={row.hash} refs={refs} />
        </AnswerText>
      );
    case 'user':
      return (
        <div className="tl-user">
          <div className="tl-user-b">{row.text}</div>
        </div>
      );
    case 'turnGap': {
      const { durationMs } = row;
      return (
        <div className="tl-gap">
          {durationMs !== undefined && (
            <span className="tl-muted">{t(texts.turnDur, { d: durationText(durationMs, t) })}</span>
          )}
        </div>
      );
    }
    case 'thinking': {
      const label = t(row.summaryOnly ? texts.thinkingSummary : texts.thinking);
      const duration = durationText(row.durationMs, t);
      return <Line muted>{duration === '' ? label : `${label} · ${duration}`}</Line>;
    }
    case 'actionGroup': {
      const names = new Set(row.tools.map(({ tool }) => tool || t(texts.tool)));
      const values = { n: row.tools.length, names: [...names].join(t(texts.nameSep)) };
      return <Line muted>{t(texts.actions, values)}</Line>;
    }
    case 'plan':
      return (
        <ol className="tl-plan">
          {row.items.map(({ id, title }, position) => (
            <li key={id ?? position}>{title}</li>
          ))}
        </ol>
      );
    case 'subagent':
      return <Line>{t(texts.subagentSteps, { n: row.stepCount })}</Line>;
    case 'approval':
      return <Line>{t(row.resolved ? texts.approvalResolved : texts.approvalNeeded)}</Line>;
    case 'result':
      return (
        row.prLinks.length > 0 && (
          <Line>
            {row.prLinks.map((link) => (
              <span key={link}>{link}</span>
            ))}
          </Line>
        )
      );
    case 'status':
      return (
        <Line className={classNames('tl-status', row.tone === 'warning' && 'is-warn')}>
          {row.msg ? t(row.msg) : row.text}
        </Line>
      );
    case 'error':
      return <Line className="tl-error">{row.msg ? t(row.msg) : row.text}</Line>;
    case 'superseded':
      return <Line muted>{t(texts.supersededCount, { n: row.count })}</Line>;
    case 'divider':
      return <div className="tl-divider">{row.msg ? t(row.msg) : row.text}</div>;
    case 'schedule':
      return <Line>{t(texts.schedule)}</Line>;
    case 'runHead':
    case 'planGate':
    case 'media':
      return null;
    default:
      return row satisfies never;
  }
}

interface LineProps {
  muted?: boolean;
  className?: string;
  children: ReactNode;
}

function Line({ muted, className, children }: LineProps) {
  return <div className={classNames('tl-line', muted && 'tl-muted', className)}>{children}</div>;
}

function durationText(ms: number | undefined, t: Translate): string {
  if (ms === undefined) return '';
  const seconds = Math.round(ms / 1000);
  if (seconds < 60) return t(texts.durSec, { s: seconds });
  return t(texts.durMinSec, { m: Math.floor(seconds / 60), s: seconds % 60 });
}
