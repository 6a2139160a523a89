/*
 * Turns a conversation into Markdown with the names that the transcript shows. The returned
 * function takes the current session and notes, then writes at once from the live conversation or,
 * if older events are missing, after the full one has arrived. Callers must therefore handle both
 * a string and a promise.
 */
import { deriveConversationItems } from '@qd/core/domain/conversation/conversationItems.ts';
import { withManagedSource } from '@qd/core/domain/notices/modelSwitch.ts';
import { stepLabelText } from '@qd/core/domain/subagents/stepLabel.ts';
import type { ModelSwitchItem, TimelineItem } from '@qd/core/domain/fold/timelineItem.ts';
import { selectEventWindow } from '@qd/core/stores/events.ts';
import { useCallback } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { sessionViewTexts as texts, useSessionTitle } from '#app/sessions/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { harnessDisplayName, useLatest } from '#kit/ui/index.ts';
import { exportTranscriptMarkdown, type FileDiff, type NotesEnv } from '../../timeline/index.ts';
import type { SessionConversation } from '../../useSessionConversation.ts';

export interface TranscriptExportParts {
  conversation: Pick<SessionConversation, 'session' | 'live' | 'fullConv'>;
  notes: NotesEnv;
  lastTurnFiles: readonly FileDiff[] | undefined;
}

/** Gives the whole chat as Markdown. What isn't loaded of it is loaded first, or the export fails. */
export function useTranscriptExport(parts: TranscriptExportParts): () => string | Promise<string> {
  const { stores } = useAppServices();
  const showToast = useShowToast();
  // Kept behind a ref, so the returned function stays the same while the chat changes and still
  // reads current values when called.
  const latest = useLatest({ ...parts, titleOf: useSessionTitle() });

  return useCallback(() => {
    // Taken once per call: an export that waits for the history keeps the notes, files and title
    // function of the moment it was asked for.
    const { conversation, notes, lastTurnFiles, titleOf } = latest.current;
    const { session } = conversation;
    if (!session) return '';
    const { session_id: sessionId, project_id: projectId, harness, model } = session;
    // Shared by both ways below, so that a loaded history and a live one are written alike.
    const write = (conv: Parameters<typeof deriveConversationItems>[0]) =>
      exportTranscriptMarkdown(
        deriveConversationItems(conv, { forkLastSeq: session.fork_last_seq }).map((item) =>
          withNames(item, notes),
        ),
        {
          title: titleOf(session),
          project: projectId && notes.projectName?.(projectId),
          agent: harnessDisplayName(harness ?? ''),
          model,
          stepLabel: stepLabelText,
          lastTurnFiles,
        },
      );

    const window = selectEventWindow(sessionId)(stores.events.getState());
    // A session without an event window also goes this way and is written from what is live.
    if (!window?.hasMoreBefore) return write(conversation.live.getState().conv);
    showToast(translate(texts.loadingFullHistory));
    // A failed load rejects the promise that the caller holds, so no shortened chat passes for the
    // whole.
    return conversation.fullConv().then(write);
  }, [latest, stores, showToast]);
}

/** A change of model as the transcript shows it. */
function withNames(item: TimelineItem, notes: NotesEnv): TimelineItem {
  // Items of other kinds pass through unchanged.
  if (item.kind !== 'mswitch') return item;
  const change = withManagedSource<ModelSwitchItem>(item, notes.managedByokIds ?? []);
  const source = change.sourceRef && notes.subscriptionName?.(change.sourceRef);
  // A switch of source alone keeps its model as it is, and so does a model without a known name. A
  // source name that was found replaces sourceMsg; otherwise both fields stay untouched.
  return {
    ...change,
    to: (!change.sourceOnly && notes.modelName?.(change.to)) || change.to,
    ...(source && { source, sourceMsg: undefined }),
  };
}
