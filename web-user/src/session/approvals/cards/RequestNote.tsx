import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { TextPair } from '@qd/core/text.ts';
import { RequestNote } from '#app/requests/index.ts';
import { useT } from '#kit/text/useT.ts';
import { approvalNoteTitle } from '../askModel.ts';
import { approvalCardTexts as texts } from '../cardTexts.ts';
import { respondInDock } from '../dockState.ts';
import '../../timeline/notes/notes.css';

const TITLES: Readonly<Record<string, TextPair>> = {
  sensitive_path: texts.accessRequest,
  secret_request: texts.addSecret,
  desktop_help: texts.needsInput,
};

/** Stands in the timeline for a request that the dock shows, and leads there. */
export function RespondNote({
  sessionId,
  approval,
}: {
  sessionId: string;
  approval: ApprovalPayload;
}) {
  const t = useT();
  const title = t(TITLES[approval.kind] ?? approvalNoteTitle(approval));
  return (
    <RequestNote title={title} onRespond={() => respondInDock(sessionId, approval.approval_id)} />
  );
}
