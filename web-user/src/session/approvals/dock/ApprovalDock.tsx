import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { useLayoutEffect, useRef, useState } from 'react';
import {
  firstRequest,
  focusFirstButton,
  FoldedRequests,
  followRequests,
  isInHand,
  WholeRequest,
  showRequest,
  useFocusKeeper,
} from '#app/requests/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { selectSessionAnswers, sessionAnswers } from '#app/sessionMemory.ts';
import { pageMark } from '#app/shortcuts/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { useAnnouncement } from '#kit/ui/index.ts';
import { useApprovalKeys } from '../approvalKeys.ts';
import { approvalCardTitle, isAsk } from '../askModel.ts';
import { approvalCardTexts as texts } from '../cardTexts.ts';
import {
  approvalUiStore,
  clearDockPick,
  isDockMinimized,
  respondInDock,
  selectDockPick,
  setDockMinimized,
} from '../dockState.ts';
import './dock.css';
import { OpenRequest } from './OpenRequest.tsx';

export interface ApprovalDockProps {
  sessionId: string;
  /** At least one. The list is the same until a request comes or goes. */
  requests: readonly ApprovalPayload[];
}

/** The requests that wait for the user, one at a time, or folded to one line. */
export function ApprovalDock({ sessionId, requests }: ApprovalDockProps) {
  const t = useT();
  const { stores } = useAppServices();
  const box = useRef<HTMLElement>(null);
  const title = useRef<HTMLElement>(null);
  const isMinimized = useStore(approvalUiStore, isDockMinimized(sessionId));

  const pick = useStore(approvalUiStore, selectDockPick(sessionId));
  const [held, setItem] = useState(() => firstRequest(requests, idOf));
  let item = held;
  if (held.requests !== requests) {
    const newest = lookUp(stores.approvals.getState().byId, idOf(requests.at(-1)!));
    const isNews = newest?.isFromHistory === false;
    item = followRequests(held, requests, !isNews || isInHand('requestDock', sessionId));
  }
  if (pick && pick !== item.shown.approval_id)
    item = showRequest(item, requests.map(idOf).indexOf(pick));
  if (item !== held) setItem(item);
  useLayoutEffect(() => {
    if (pick) clearDockPick(sessionId);
  }, [sessionId, pick]);
  const { shown, index } = item;
  const count = requests.length;

  const hasAsks = requests.some(isAsk);
  // While no card in sight takes it, Escape must not reach the agent, which waits for an answer.
  useApprovalKeys(box, {
    isActive: hasAsks && (isMinimized || !isAsk(shown)),
    onKey: (key) => key === 'Escape',
  });

  // The folded line goes too, when another request opens it.
  const shownId = isMinimized ? '' : shown.approval_id;
  const focusHandlers = useFocusKeeper(box, title, shownId, () =>
    selectSessionAnswers(sessionId)(sessionAnswers(stores).getState()).has(shownId),
  );
  const moveFocus = () => void requestAnimationFrame(() => focusFirstButton(box.current));
  const name = t(requestTitle(shown));
  useAnnouncement(isMinimized && t(texts.sayMinimized, { n: count }));

  return (
    <section
      ref={box}
      aria-label={isMinimized ? t(texts.needsInput) : name}
      {...pageMark('requestDock', sessionId)}
      {...pageMark('dockAsks', '', hasAsks)}
      {...focusHandlers}
    >
      {isMinimized ? (
        <FoldedRequests count={count} onOpen={() => respondInDock(sessionId)} />
      ) : (
        <WholeRequest
          title={count > 1 ? t(texts.sayPosition, { title: name, i: index + 1, n: count }) : name}
          changes={item.changes}
        >
          <OpenRequest
            sessionId={sessionId}
            item={item}
            name={name}
            titleRef={title}
            onTurn={(position) => {
              setItem(showRequest(item, position));
              moveFocus();
            }}
            onMinimize={() => {
              setDockMinimized(sessionId, true);
              moveFocus();
            }}
          />
        </WholeRequest>
      )}
    </section>
  );
}

const idOf = ({ approval_id }: ApprovalPayload) => approval_id;

function requestTitle(approval: ApprovalPayload) {
  if (isAsk(approval)) return approvalCardTitle(approval);
  if (approval.kind === 'sensitive_path') return texts.accessRequest;
  return approval.kind === 'secret_request' ? texts.addSecret : texts.needsInput;
}
