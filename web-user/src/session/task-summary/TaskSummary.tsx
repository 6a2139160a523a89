/*
 * Gathers what is known about a session's task and hands it to the card that draws it. Plan,
 * subagents and visibility come from `useTaskSummary`, previews from their own store, while
 * changes and sources are asked of the service only as long as the card is shown. Effects open,
 * close and mark the summary through `taskSummaries`, the state that is kept by session and shared
 * with the button. Callbacks from the props lead on to the panel; one that is missing leaves its
 * entry without that way out.
 */
import type { Session } from '@qd/contracts/session.ts';
import { useEffect, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useChatTitle } from '#app/session-lists/index.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { useWideLayout } from '#kit/ui/index.ts';
import { changedFile } from '#panel/changes/index.ts';
import { previewAddressLabel, previewStore, usePreviewState } from '#panel/preview/model/index.ts';
import type { DrawerHandle } from '#panel/session-drawer/index.ts';
import { taskSummarySourceChip } from './sourceChip.ts';
import { focusTaskSummaryButton } from './TaskSummaryButton.tsx';
import { TaskSummaryCard } from './TaskSummaryCard.tsx';
import {
  autoShowTaskSummary,
  closeTaskSummary,
  noteTaskSummaryDone,
  taskSummaries,
  toggleTaskSummaryCollapsed,
} from './taskSummaryState.ts';
import { hasRoomBeside, useColumnShift } from './useColumnShift.ts';
import { useLoadedWhile } from './useLoadedWhile.ts';
import { useStepAside } from './useStepAside.ts';
import { useTaskSummary } from './useTaskSummary.ts';

export interface TaskSummaryProps {
  session: Session;
  drawer: Pick<DrawerHandle, 'state'>;
  /** Counts the finished turns, each of which may have changed more. */
  turnEnds: number;
  // What is missing isn't there for this session.
  showChanges?: () => void;
  showFiles?: () => void;
  openFile?: (path: string) => void;
  showPreview?: () => void;
  openSubagent?: (id: string) => void;
}

/** The summary of a session's task, at the right of its page once there is something to sum up. */
export function TaskSummary(props: TaskSummaryProps) {
  // `openFile` is not taken out here; it is read from `props` where a source is opened.
  const { session, drawer, turnEnds, showChanges, showFiles, showPreview, openSubagent } = props;
  const { session_id: sessionId, pull_request } = session;
  const { platform } = useAppServices();
  const titleOf = useChatTitle();
  // Visibility is decided in this hook, which the button calls with the same arguments, so the two
  // agree.
  const { state, agents, running, plan, isOffered, isShown } = useTaskSummary(sessionId, drawer);
  const { pv } = usePreviewState(sessionId);
  const changes = useChanges(session, isShown, turnEnds);
  const sources = useSources(sessionId, isShown, turnEnds);

  const total = agents.length;
  const isWide = useWideLayout();
  const card = useRef<HTMLElement>(null);
  // Runs again when the number of subagents changes, so new ones can bring the summary up. In a
  // narrow layout, or without room beside the text, it stays as it is.
  useEffect(() => {
    // By itself it never covers what the user reads.
    if (!isWide || !hasRoomBeside(card.current)) return;
    taskSummaries.change(sessionId, autoShowTaskSummary(total));
  }, [sessionId, isWide, total]);
  const hasPanel = drawer.state.open;
  // Depends on the panel and the session alone: it acts when the panel opens, and doesn't close a
  // card that the user shows later while the panel is still open.
  useEffect(() => {
    // The panel has taken its place, and it would lie over the chat.
    if (hasPanel && !hasRoomBeside(card.current)) taskSummaries.change(sessionId, closeTaskSummary);
  }, [sessionId, hasPanel]);
  useStepAside(card);
  // Reports whether all subagents have ended and whether the card was in view at that time. It
  // runs again when either changes.
  useEffect(() => {
    // Before the session has loaded, none are known.
    if (total > 0) taskSummaries.change(sessionId, noteTaskSummaryDone(running === 0, isShown));
  }, [sessionId, total, running, isShown]);

  // A collapsed card doesn't shift the column, though it still counts as shown.
  useColumnShift(card, isShown && !state.collapsed);
  // Must stay below all the hooks, which have to run in the same order on every render. Until the
  // summary is offered, the card's ref is null.
  if (!isOffered) return null;

  // Undefined when the address isn't one that may be opened; the pull request is then left out of
  // the card.
  const prUrl = safeUrl(pull_request?.url);
  return (
    <TaskSummaryCard
      ref={card}
      data={{
        title: titleOf(session),
        changes,
        plan,
        agents,
        running,
        procs: pv.list.map(({ url }) => ({
          key: url,
          label: previewAddressLabel(url),
          run:
            showPreview &&
            (() => {
              // Selects the preview first, so that the panel opens on the right one.
              previewStore.open(sessionId, url);
              showPreview();
            }),
        })),
        pr: pull_request && prUrl ? { title: `PR #${pull_request.number}`, url: prUrl } : undefined,
        sources,
      }}
      isShown={isShown}
      isCollapsed={state.collapsed}
      onToggleCollapsed={() => taskSummaries.change(sessionId, toggleTaskSummaryCollapsed)}
      onClose={() => {
        taskSummaries.change(sessionId, closeTaskSummary);
        focusTaskSummaryButton();
      }}
      onChanges={showChanges}
      onAgent={openSubagent}
      onOpenPr={platform.openExternal}
      onSource={({ kind, url }) => {
        // The order matters. Without an address there is just the list of files to show. A web
        // page or any full address goes to the browser. `src/tea.ts` doesn't parse as an address,
        // so it is opened as a file.
        if (!url) showFiles?.();
        else if (kind === 'web' || URL.canParse(url)) platform.openExternal(url);
        // Only a path in the project is left.
        else props.openFile?.(url);
      }}
      onAllSources={showFiles}
    />
  );
}

/** Nothing until it is known: a session on the user's own device doesn't tell. */
function useChanges(session: Session, isShown: boolean, turnEnds: number) {
  const { api } = useAppServices();
  const { session_id, standalone, tool_exec_site } = session;
  // While this is false no request is made, even with the card in view.
  const isTold = !standalone && tool_exec_site !== 'local_device';
  return useLoadedWhile(isShown && isTold, turnEnds, async () => {
    // The answer may come without `files`; that counts as zero changes, which differs from the
    // undefined of a result that isn't known.
    const { files = [] } = await api.call('project.SessionDiff', { session_id, range: 'all' });
    const changed = files.map(changedFile);
    return {
      files: files.length,
      added: changed.reduce((sum, { add }) => sum + add, 0),
      removed: changed.reduce((sum, { del }) => sum + del, 0),
    };
  });
}

function useSources(session_id: string, isShown: boolean, turnEnds: number) {
  const { api } = useAppServices();
  return useLoadedWhile(isShown, turnEnds, async () => {
    // Asks for five at most, as the card is a short view; the full list is behind `onAllSources`.
    const { items } = await api.call('session.ListSessionSources', { session_id, limit: 5 });
    return items.map(taskSummarySourceChip);
  });
}
