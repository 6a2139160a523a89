import { Link } from 'react-router';
import { sidebarTexts } from '#app/session-lists/index.ts';
import { taskPath, taskTitle, usePendingTaskList, type PendingTask } from '#app/tasks/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Status } from '#kit/ui/index.ts';

const texts = {
  one: { zh: '「{title}」未发送', en: '“{title}” wasn’t sent' },
  more: { zh: '{n} 个任务未发送', en: '{n} tasks weren’t sent' },
};

/** Tells whoever begins a task of those before it that weren't sent, and of one that is changed why. */
export function UnsentNote({ changed }: { changed: PendingTask | undefined }) {
  const t = useT();
  const unsent = usePendingTaskList().filter(({ status }) => status === 'failed');
  const last = unsent.at(-1);
  if (changed) return changed.why && <Status className="nt-note">{t(changed.why)}</Status>;
  if (!last) return null;
  const title = taskTitle(last) || t(sidebarTexts.untitled);
  return (
    <Status className="nt-note">
      {unsent.length > 1 ? t(texts.more, { n: unsent.length }) : t(texts.one, { title })}{' '}
      <Link to={taskPath(last.id)}>{t(commonWords.view)}</Link>
    </Status>
  );
}
