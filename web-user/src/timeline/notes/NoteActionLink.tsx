import type { NoticeAction } from '@qd/core/domain/timelineItem.ts';
import { ExternalLink } from '../../platform/ExternalLink.tsx';
import { useT } from '../../text/useT.ts';
import { buttonClass } from '../../ui/index.ts';

/** Leads to the page outside the app where the user can do something about a note. */
export function NoteActionLink({ action }: { action: NoticeAction }) {
  const t = useT();
  return (
    <ExternalLink href={action.url} className={buttonClass({ size: 'sm', className: 'note-act' })}>
      {action.labelMsg ? t(action.labelMsg) : action.label}
    </ExternalLink>
  );
}
