import type { Project } from '@qd/contracts/project.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { isSessionScopedTimer } from '@qd/core/domain/timers/sessionTimers.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { ConfirmDialog } from '#kit/ui/index.ts';
import { ScheduleForm, type ScheduleFormDraft } from '../form/index.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

/** What lies over the page. */
export type SheetState =
  | { kind: 'new'; draft: ScheduleFormDraft | undefined }
  | { kind: 'edit'; task: ScheduleTask }
  | { kind: 'delete'; task: ScheduleTask };

export interface PageSheetProps {
  host: SchedulesHost;
  sheet: SheetState;
  disabledReason: string;
  onClose: () => void;
  onSaved: (task: ScheduleTask, isNew: boolean) => void;
  onDelete: (task: ScheduleTask) => Promise<void>;
  onNewProject: () => void;
}

const NO_PROJECTS: readonly Project[] = [];

export function PageSheet(props: PageSheetProps) {
  const { host, sheet, disabledReason, onClose, onSaved, onDelete, onNewProject } = props;
  const t = useT();
  if (sheet.kind === 'delete') {
    const { task } = sheet;
    const text = isSessionScopedTimer(task) ? texts.deleteBodyTimer : texts.deleteBody;
    const options = {
      title: t(texts.deleteTitle),
      desc: t(text, { name: task.name }),
      confirmText: t(texts.confirmDelete),
      danger: true,
      onConfirm: () => onDelete(task),
    };
    return <ConfirmDialog o={options} formatError={uiErrorText} onClose={onClose} />;
  }
  return (
    <ScheduleForm
      host={host}
      projects={host.projects.data ?? NO_PROJECTS}
      disabledReason={disabledReason}
      onClose={onClose}
      onSaved={(task) => onSaved(task, sheet.kind === 'new')}
      {...(sheet.kind === 'edit'
        ? { task: sheet.task }
        : { initialDraft: sheet.draft, onNewProject })}
      onPlanRequired={(draft) => host.onPlanRequired({ kind: 'schedule.create', draft })}
    />
  );
}
