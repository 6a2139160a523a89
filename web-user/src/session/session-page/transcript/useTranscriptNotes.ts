/*
 * Builds what the timeline needs for its notes: two actions that send messages, and lookups that
 * turn ids into names. The actions read rows, outbox and message options when they are called, so
 * they don't change as the chat grows. The lookups are rebuilt when projects or model settings
 * change, and both parts are joined in one memoized object.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { MessageOptions } from '@qd/contracts/messages.ts';
import { attachmentToWire } from '@qd/core/domain/attachments/attachmentView.ts';
import { LIMIT_CONTINUE_PROMPT_MSG, limitContinueId } from '@qd/core/domain/notices/autoResume.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow, UserRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useShellActions } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { useLatest } from '#kit/ui/index.ts';
import {
  managedByokIds,
  subscriptionAccountId,
  subscriptionName,
  useHarnessModelSections,
} from '#models/model-choice/index.ts';
import type { NotesEnv } from '../../timeline/index.ts';
import type { SessionConversation } from '../../useSessionConversation.ts';

/** What notes and errors in the transcript say and can do. */
export function useTranscriptNotes(
  { session, send }: Pick<SessionConversation, 'session' | 'send'>,
  messageOptions: MessageOptions | undefined,
): NotesEnv {
  const { stores, outbox } = useAppServices();
  const { projects, showToast } = useShellActions();
  const { nameOf, config } = useHarnessModelSections(session?.harness ?? '');
  // A change of model or effort must reach the next message without making new actions.
  const latest = useLatest(messageOptions);
  const sessionId = session?.session_id ?? '';

  const actions = useMemo(() => {
    // On a slow line, the button offers itself again before the message has arrived.
    const isOnItsWay = (words: string) =>
      outbox.list(sessionId).some(({ status, text }) => status !== 'failed' && text === words);
    return {
      /** Sends the user's last words again. */
      resend(): void {
        // Read at the call and not subscribed to, so new rows cause no render here.
        const last = selectRows(sessionId)(stores.rows.getState()).findLast(isOwnMessage);
        // A failed entry doesn't count as on its way, so the same words can be sent again after a
        // failure.
        if (!last || isOnItsWay(last.text)) return;
        void send(last.text, last.attachments?.map(attachmentToWire), latest.current);
      },
      /** Goes on after a usage limit, without the prompt that began the turn. */
      async resume(): Promise<void> {
        const text = translate(LIMIT_CONTINUE_PROMPT_MSG);
        if (isOnItsWay(text)) return;
        // Chosen here and not left to send, because the entry is removed by this id if sending
        // fails. It comes after the spread options, so it wins over an id among them.
        const clientMsgId = limitContinueId(serviceNow());
        const sent = await send(text, [], { ...latest.current, clientMsgId });
        if (sent.ok) return;
        // The transcript doesn't show this message, so nobody could send it again there.
        void outbox.remove(sessionId, clientMsgId);
        // A failure without an error text is dropped silently.
        if (sent.error) showToast(sent.error);
      },
    };
  }, [sessionId, stores, outbox, send, showToast, latest]);

  return useMemo(
    () => ({
      ...actions,
      // The timeline gets a function that returns nothing, so it has no promise to wait for.
      resume: () => void actions.resume(),
      // Undefined while the projects are loading or when none has this id.
      projectName: (id) => projects.data?.find(({ project_id }) => project_id === id)?.name,
      // A model without a known name is shown by the name it came with.
      modelName: (name) => nameOf(name) ?? name,
      subscriptionName(ref) {
        const id = subscriptionAccountId(ref);
        const account = config?.subscriptions?.find(({ account_id }) => account_id === id);
        // Undefined without a matching account, which lets the caller keep its own wording for the
        // source.
        return account && subscriptionName(account);
      },
      managedByokIds: config && managedByokIds(config),
    }),
    [actions, projects.data, nameOf, config],
  );
}

/**
 * Passes over messages without text, which couldn't be repeated by their words, and those marked
 * autoResume, which would otherwise hide the user's own last message.
 */
function isOwnMessage(row: TimelineRow): row is UserRow {
  return row.kind === 'user' && row.text !== '' && !row.autoResume;
}
