/*
 * Connects one subagent of a session to its detail panel in the drawer. The view comes from the
 * stores by session and tool call, and a note takes the panel's place while there is none.
 * Stopping goes to the service and changes nothing here, whereas locating works on the timeline
 * and the drawer directly.
 */
import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useEffect, useRef, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useShowToast } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, useWideLayout } from '#kit/ui/index.ts';
import { scrollToTimelineItem, type TimelineHandle } from '../timeline/index.ts';
import { SubagentDetail } from './SubagentDetail.tsx';
import { subagentTexts as texts } from './subagentTexts.ts';
import { useSubagentView } from './useSubagentViews.ts';

export interface SubagentTabProps {
  sessionId: string;
  /** The tool call that started it. */
  id: string;
  timeline: RefObject<TimelineHandle | null>;
  /**
   * When false, the panel gets no `onStop` and so draws no Stop button.
   */
  canStop: boolean;
  onOpenFile?: (path: string) => void;
  /** Closes the drawer, which covers the chat in a narrow window. */
  hide: () => void;
}

/** A subagent in the session's drawer. */
export function SubagentTab({ sessionId, id, canStop, onOpenFile, ...chat }: SubagentTabProps) {
  const t = useT();
  const view = useSubagentView(sessionId, id);
  const stop = useStop(sessionId, id);
  const locate = useLocate(sessionId, id, chat);

  // Stands after all the hooks, whose order must not depend on whether the view exists.
  if (!view) {
    return (
      <div className="empty">
        <Icon name="chat" size={22} />
        <p>{t(texts.gone)}</p>
      </div>
    );
  }
  return (
    <SubagentDetail
      view={view}
      onLocate={locate}
      onStop={canStop ? () => void stop() : undefined}
      onOpenFile={onOpenFile}
    />
  );
}

/** The session's events tell when it has stopped. */
function useStop(sessionId: string, id: string): () => Promise<void> {
  const { api } = useAppServices();
  const showToast = useShowToast();
  return async () => {
    // A failed call ends in a toast, which is why the caller can drop the promise.
    try {
      await api.call('session.StopSubagent', { session_id: sessionId, tool_call_id: id });
    } catch (error) {
      showToast(translate(texts.stopFailed, { reason: uiErrorText(error) }));
    }
  };
}

/** Shows where in the chat the subagent was started. */
function useLocate(
  sessionId: string,
  id: string,
  { timeline, hide }: Pick<SubagentTabProps, 'timeline' | 'hide'>,
): () => void {
  const { stores } = useAppServices();
  const isNarrow = !useWideLayout();
  const endFlash = useRef<() => void>(undefined);
  // Reads the ref at unmount, so it ends the latest flash and not one known at mount.
  useEffect(() => () => endFlash.current?.(), []);

  return () => {
    // The rows are read at the click, without a subscription, so new rows don't redraw the tab.
    const key = findSubagentRowKey(selectRows(sessionId)(stores.rows.getState()), id);
    // If the row or the timeline is missing, or the scroll doesn't succeed, the drawer stays as it
    // is.
    if (key === undefined || !timeline.current?.scrollToKey(key, 'center')) return;
    endFlash.current?.();
    endFlash.current = scrollToTimelineItem(timeline.current, key);
    stores.drawer.setLayoutMaximized(false);
    if (isNarrow) hide();
  };
}

/** The row that shows the subagent, possibly among others. */
function findSubagentRowKey(rows: readonly TimelineRow[], id: string): string | undefined {
  // Grouped rows are skipped because they draw nothing. For `b` in a group of `a` and `b`, the key
  // is that of the row of `a`, whose group includes it.
  return rows.find(
    (row) =>
      row.kind === 'subagent' && !row.grouped && (row.toolCallId === id || row.group?.includes(id)),
  )?.key;
}
