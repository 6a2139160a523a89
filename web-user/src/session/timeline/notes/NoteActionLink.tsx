import type { NoticeAction } from '@qd/core/domain/fold/timelineItem.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { useT } from '#kit/text/useT.ts';
import { buttonClass } from '#kit/ui/index.ts';

/** Leads to the page outside the app where the user can do something about a note. */
export function NoteActionLink({ action }: { action: NoticeAction }) {
  const t = useT();
  return (
    <ExternalLink href={action.url} className={buttonClass({ size: 'sm', className: 'note-act' })}>
      {action.labelMsg ? t(action.labelMsg) : action.label}
    </ExternalLink>
  );
}
