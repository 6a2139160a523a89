import { useCallback, useEffect, useRef, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { announce, classNames, Icon, IconButton } from '#kit/ui/index.ts';
import { appendToDraft, sideChatDraftKey } from '../composer/index.ts';
import './sideChat.css';
import { SideChatComposer } from './SideChatComposer.tsx';
import { SideChatStatus } from './SideChatStatus.tsx';
import type { SideChatState, SideChatStore } from './sideChatStore.ts';
import { sideChatTexts as texts, sideChatPolicyLabel } from './sideChatTexts.ts';
import { isLocalTurn, isSideChatTurnActive, type SideChatTurn } from './sideChatTurns.ts';
import { SideChatTurnView } from './SideChatTurnView.tsx';
import { useFocusOnceOpen } from './useFocusOnceOpen.ts';

export interface SideChatPaneProps {
  store: SideChatStore;
  sessionId: string;
  /** The user has just asked for it. One that comes back with its page takes no focus. */
  isAsked?: boolean;
  /** Given where it floats over its session, with a head of its own. */
  onClose?: () => void;
}

/** Questions beside a session's work, which goes on undisturbed. */
export function SideChatPane({ store, sessionId, isAsked = false, onClose }: SideChatPaneProps) {
  const t = useT();
  const { storage } = useAppServices().platform;
  const state = useSideChatState(store, sessionId);
  const { status, sc, turns, sending } = state;
  const pane = useRef<HTMLElement>(null);
  const askForFocus = useFocusOnceOpen(pane, status === 'open', isAsked);
  useEffect(() => void store.open(sessionId), [store, sessionId]);

  const policy = sc && sideChatPolicyLabel(sc);
  const policyLine = policy && (
    <span className="side-chat-policy" data-tip={t(policy.long)}>
      {t(policy.short)}
    </span>
  );
  return (
    <section
      ref={pane}
      className={classNames('side-chat', onClose && 'is-float')}
      aria-label={t(texts.paneLabel)}
      data-testid="side-chat"
    >
      {onClose ? (
        <div className="side-chat-head">
          <Icon name="side-chat" size={16} />
          <b>{t(texts.title)}</b>
          {policyLine}
          <span className="sp" />
          <IconButton icon="close" label={t(texts.close)} onClick={onClose} />
        </div>
      ) : (
        policyLine
      )}
      <MessageList turns={turns} />
      <SideChatStatus
        state={state}
        onRetry={(turnId) => {
          askForFocus();
          void store.retry(sessionId, turnId);
        }}
        onReopen={() => {
          askForFocus();
          // The questions that never arrived would go with the old chat.
          const unsent = turns.filter(isLocalTurn).map(({ input }) => input);
          void appendToDraft(storage, sideChatDraftKey(sessionId), unsent.join('\n\n'));
          store.reset(sessionId);
          void store.open(sessionId);
        }}
      />
      <SideChatComposer
        key={sessionId}
        sessionId={sessionId}
        placeholder={t(texts.placeholder)}
        disabled={status !== 'open'}
        disabledReason={t(status === 'opening' ? texts.opening : texts.unavailable)}
        labels={{ input: t(texts.inputLabel), send: t(texts.sendLabel), stop: t(texts.stopLabel) }}
        canStop={sending || isSideChatTurnActive(turns.at(-1))}
        busy={sending}
        onSend={(text) => store.send(sessionId, text)}
        onStop={() => void store.stop(sessionId)}
      />
    </section>
  );
}

function MessageList({ turns }: Pick<SideChatState, 'turns'>) {
  const t = useT();
  const list = useRef<HTMLDivElement>(null);
  const count = turns.length;
  useSpokenReply(turns.at(-1));
  useEffect(() => {
    // The list is drawn from its end, so that it stays there while a reply grows.
    list.current?.scrollTo({ top: 0 });
  }, [count]);

  if (count === 0) {
    return (
      <div className="side-chat-empty empty">
        <Icon name="side-chat" size={28} />
        <b>{t(texts.title)}</b>
        <p>{t(texts.empty)}</p>
      </div>
    );
  }
  return (
    <div
      ref={list}
      className="side-chat-list"
      role="log"
      aria-live="off"
      aria-label={t(texts.inputLabel)}
    >
      <div>
        {turns.map((turn) => (
          <SideChatTurnView key={turn.client_msg_id} turn={turn} />
        ))}
      </div>
    </div>
  );
}

/** A reply is read out once it is complete, not in the pieces in which it comes. */
function useSpokenReply(last: SideChatTurn | undefined): void {
  const isActive = isSideChatTurnActive(last);
  const wasActive = useRef(isActive);
  useEffect(() => {
    if (wasActive.current && last?.state === 'completed') announce(last.output ?? '');
    wasActive.current = isActive;
  }, [isActive, last]);
}

/** The side chat as it is now. A reply in many small pieces is drawn once a frame. */
function useSideChatState(store: SideChatStore, sessionId: string): SideChatState {
  const subscribe = useCallback(
    (onChange: () => void) => {
      let frame = 0;
      const unsubscribe = store.subscribe(() => {
        frame ||= requestAnimationFrame(() => {
          frame = 0;
          onChange();
        });
      });
      return () => {
        cancelAnimationFrame(frame);
        unsubscribe();
      };
    },
    [store],
  );
  return useSyncExternalStore(subscribe, () => store.get(sessionId));
}
