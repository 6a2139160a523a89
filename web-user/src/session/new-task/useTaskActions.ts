import { computerNow } from '@qd/browser/serviceClock.ts';
import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { offerUndo } from '#app/session-actions/index.ts';
import { sidebarTexts, useSidebarSync } from '#app/session-lists/index.ts';
import {
  taskDraftKey,
  taskPath,
  taskTitle,
  usePendingTasks,
  type PendingTask,
} from '#app/tasks/index.ts';
import { typedOf } from '#app/typed/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { dropSession } from './send/index.ts';

const texts = { removed: { zh: '已移除「{title}」', en: 'Removed “{title}”' } };

/** What the user can do with a task that has no chat yet, on its page and in the list. */
export function useTaskActions() {
  const t = useT();
  const app = useAppServices();
  const sync = useSidebarSync();
  const tasks = usePendingTasks();
  const toast = useToast();
  const navigate = useNavigate();

  return {
    /** Goes on as if it had just been sent. */
    retry: ({ id }: PendingTask) =>
      tasks.change(id, { status: 'waiting', pressedAt: computerNow(), why: undefined }),

    /** Its page lets the user write and choose all of it anew. */
    edit: ({ id }: PendingTask) => {
      tasks.change(id, { status: 'editing' });
      void navigate(taskPath(id));
    },

    remove: (task: PendingTask) => {
      const { id, status } = task;
      const typed = typedOf(app.platform.storage);
      const key = taskDraftKey(id);
      const writtenBelow = typed.get(key);
      tasks.remove(id);
      void typed.removeTextsOf(id);
      const stays = dropSession({ app, sync }, task);

      async function undo(): Promise<boolean> {
        // One that has its chat after all must not begin a second one.
        const begun = (await stays) ? {} : { creation: undefined, sessionId: undefined };
        tasks.put({ ...task, ...begun, status: status === 'sending' ? 'waiting' : status });
        if (writtenBelow !== undefined) typed.set(key, writtenBelow);
        return true;
      }
      const title = taskTitle(task) || t(sidebarTexts.untitled);
      offerUndo({ sync, toast }, { msg: t(texts.removed, { title }), undo });
    },
  };
}
