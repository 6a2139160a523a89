import { useT } from '#kit/text/useT.ts';
import { classNames, IconButton } from '#kit/ui/index.ts';
import type { DrawerHandle } from '#panel/session-drawer/index.ts';
import './taskSummary.css';
import { taskSummaries, taskSummaryBadge, toggleTaskSummary } from './taskSummaryState.ts';
import { taskSummaryTexts as texts } from './taskSummaryTexts.ts';
import { useTaskSummary } from './useTaskSummary.ts';

export interface TaskSummaryButtonProps {
  sessionId: string;
  drawer: Pick<DrawerHandle, 'state'>;
}

/** Of the page's only one: panes have none. */
const BUTTON_ID = 'task-summary-button';

/** Takes the focus back from a card that goes. */
export function focusTaskSummaryButton(): void {
  document.getElementById(BUTTON_ID)?.focus();
}

/** Shows and hides the summary, and tells of subagents while that is out of sight. */
export function TaskSummaryButton({ sessionId, drawer }: TaskSummaryButtonProps) {
  const t = useT();
  const { state, agents, running, isOffered, isShown } = useTaskSummary(sessionId, drawer);
  if (!isOffered) return null;

  const badge = taskSummaryBadge(state, { isShown, running, total: agents.length });
  return (
    <IconButton
      id={BUTTON_ID}
      className={classNames('task-summary-button', badge && `is-${badge}`)}
      icon="summary"
      data-phone-row="summary"
      label={t(texts.title)}
      pressed={isShown}
      onClick={() => taskSummaries.change(sessionId, toggleTaskSummary)}
    />
  );
}
