import { useRef, useState, type MouseEvent } from 'react';
import { useMatch, useNavigate } from 'react-router';
import { useCaps } from '#app/platformHooks.ts';
import { sidebarTexts } from '#app/session-lists/index.ts';
import { taskPath, taskTitle, type PendingTask } from '#app/tasks/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  classNames,
  Icon,
  IconButton,
  Menu,
  MenuItem,
  Shimmer,
  Spinner,
  useLongPress,
} from '#kit/ui/index.ts';
import { taskWait, useTaskActions } from '#session/new-task/index.ts';
import { useFocusBeside } from './SessionRow.tsx';

/** A task that has no chat yet. It says why it waits or wasn't sent. */
export function PendingRow({ task }: { task: PendingTask }) {
  const t = useT();
  const { isClient } = useCaps();
  const navigate = useNavigate();
  const path = taskPath(task.id);
  const isActive = useMatch(path) !== null;
  const wait = taskWait(useWorkspace(), task);
  const row = useRef<HTMLLIElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const more = useRef<HTMLButtonElement>(null);
  const [menu, setMenu] = useState<{ x: number; y: number } | 'button' | null>(null);
  const longPress = useLongPress(() => setMenu('button'));
  useFocusBeside(row);
  const title = taskTitle(task) || t(sidebarTexts.untitled);
  const isWaiting = task.status === 'waiting' || wait !== undefined;
  const isSending = !isWaiting && task.status === 'sending';
  const state = t(wait ? WAIT_TEXTS[wait] : (task.why ?? STATE_TEXTS[task.status]));

  function openByRightClick(event: MouseEvent): void {
    longPress.onContextMenu(event);
    if (!isClient || event.defaultPrevented) return;
    event.preventDefault();
    setMenu({ x: event.clientX, y: event.clientY });
  }

  return (
    <li
      ref={row}
      className="sb-row sb-pending"
      data-pending={task.status}
      data-menu={menu !== null || undefined}
    >
      <button
        {...longPress}
        onContextMenu={openByRightClick}
        ref={button}
        type="button"
        className={classNames('sb-th cut', isSending && 'qd-shim')}
        aria-current={isActive ? 'page' : undefined}
        title={`${title} · ${state}`}
        onClick={() => void navigate(path)}
      >
        {isSending ? <Shimmer text={title} /> : title}
      </button>
      <span className="sb-end">
        <span
          className={classNames('mk', isSending && 'mk-run', !isSending && !isWaiting && 'mk-bad')}
          role="img"
          aria-label={state}
        >
          {isSending && <Spinner size={12} />}
          {isWaiting && <Icon name="time" size={12} />}
        </span>
        <span className="sb-acts">
          <IconButton
            ref={more}
            icon={<Icon name="more" size={14} />}
            size="sm"
            label={t(sidebarTexts.moreOf, { title })}
            data-tip={t(sidebarTexts.moreTip)}
            aria-haspopup="menu"
            aria-expanded={menu !== null}
            onClick={() => setMenu(menu === null ? 'button' : null)}
          />
        </span>
      </span>
      <PendingMenu
        task={task}
        label={t(sidebarTexts.moreOf, { title })}
        open={menu !== null}
        anchor={typeof menu === 'object' ? button : more}
        at={typeof menu === 'object' ? (menu ?? undefined) : undefined}
        onClose={() => setMenu(null)}
      />
    </li>
  );
}

const WAIT_TEXTS = {
  plan: sidebarTexts.pendingPlan,
  server: sidebarTexts.pendingServer,
};
const STATE_TEXTS = {
  waiting: sidebarTexts.pendingSending,
  sending: sidebarTexts.pendingSending,
  failed: sidebarTexts.pendingFailed,
  editing: sidebarTexts.pendingFailed,
};

interface PendingMenuProps extends Omit<Parameters<typeof Menu>[0], 'children'> {
  task: PendingTask;
}

function PendingMenu({ task, ...menu }: PendingMenuProps) {
  const t = useT();
  const { retry, edit, remove } = useTaskActions();
  return (
    <Menu {...menu} align="end">
      {task.status === 'failed' && (
        <MenuItem icon={<Icon name="refresh" />} onSelect={() => retry(task)}>
          {t(commonWords.retry)}
        </MenuItem>
      )}
      <MenuItem icon={<Icon name="edit" />} onSelect={() => edit(task)}>
        {t(commonWords.edit)}
      </MenuItem>
      <MenuItem icon={<Icon name="trash" />} danger onSelect={() => remove(task)}>
        {t(commonWords.remove)}
      </MenuItem>
    </Menu>
  );
}
