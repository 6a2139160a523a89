import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Ref } from 'react';
import { pageMark } from '#app/shortcuts/index.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, classNames, Icon } from '#kit/ui/index.ts';
import '../../timeline/notes/notes.css';
import '../cards/cards.css';
import { approvalCardTexts as texts } from '../cardTexts.ts';
import { firstLineSummary } from '../firstLineSummary.ts';
import type { RequestRecord } from './requestView.ts';

const LABELS: Readonly<Record<string, TextPair>> = {
  question: texts.agentQuestion,
  desktop_help: texts.needsInput,
  secret_request: texts.addSecret,
  sensitive_path: texts.accessRequest,
};

export interface RecordNoteProps {
  approval: ApprovalPayload;
  record: RequestRecord;
  ref?: Ref<HTMLDivElement>;
}

/** What became of a request, in one line. */
export function RecordNote({ approval, record, ref }: RecordNoteProps) {
  const t = useT();
  const { icon, tone, text, command, answer, answers } = record;
  return (
    <div
      ref={ref}
      className={classNames('note', tone && `is-${tone}`)}
      role="note"
      aria-label={t(LABELS[approval.kind] ?? texts.permissionRequest)}
      {...pageMark('settledRequest')}
    >
      <Icon name={icon} size={13} />
      {answers ? (
        answers.map((given) => (
          <span key={given.question} className="apv-qa" data-tip={given.question}>
            <AnyText>{firstLineSummary(given.question)}</AnyText>{' '}
            <b>
              <AnyText>{given.text}</AnyText>
            </b>
          </span>
        ))
      ) : (
        <span>
          <AnyText>{command || answer ? t(texts.recordHead, { head: text }) : text}</AnyText>
          {command && (
            <code data-tip={command}>
              <AnyText>{firstLineSummary(command)}</AnyText>
            </code>
          )}
          {answer && <AnyText>{` ${answer}`}</AnyText>}
        </span>
      )}
    </div>
  );
}
