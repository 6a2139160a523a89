/*
 * Shows a card about a chat beside the row the pointer rests on. `useHoveredRow` decides which row
 * that is and when the card goes; the outer component looks up its session and mounts a card for
 * it in the body. The card lifts itself to the top layer, takes its place by the row's title and
 * describes that title to assistive technology. Its pointer handlers lead back to the hook, which
 * keeps it open while the pointer is on it.
 */
import type { Session } from '@qd/contracts/session.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import { useId, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  githubReposOf,
  projectSourceLine,
  searchStatusText,
  useSidebarSync,
  useChatTitle,
} from '#app/session-lists/index.ts';
import { relativeTime, sessionActivityTime } from '#app/sessions/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Icon, showInTopLayer, useWideLayout } from '#kit/ui/index.ts';
import { placeSideCard } from '../side-card/placeSideCard.ts';
import { useHoveredRow, type HoveredRow, type HoverOptions } from './useHoveredRow.ts';

/** Tells more about the chat whose title the pointer rests on, where there is room beside the list. */
export function SessionHoverCards({ list, isBlocked }: HoverOptions) {
  const isPhone = !useWideLayout();
  // A layout that isn't wide counts as blocked, so the hook doesn't listen to the list at all
  // there.
  const { shown, hide, card } = useHoveredRow({ list, isBlocked: isBlocked || isPhone });
  const { sessions } = useAppServices().stores;
  // Hooks must run on each render, so this one does even without a row. The check below also takes
  // the card away when its session leaves the store.
  const session = useStore(sessions, selectSession(shown?.id ?? ''));
  if (!shown || !session) return null;
  return createPortal(
    <HoverCard key={shown.id} row={shown} session={session} onGone={hide} {...card} />,
    document.body,
  );
}

interface HoverCardProps {
  row: HoveredRow;
  session: Session;
  onGone: () => void;
  /**
   * Entering stops the countdown that would hide the card, and leaving starts it again.
   */
  onPointerEnter: () => void;
  onPointerLeave: () => void;
}

function HoverCard({ row, session, onGone, ...pointer }: HoverCardProps) {
  const t = useT();
  const id = useId();
  const card = useRef<HTMLDivElement>(null);
  const title = useChatTitle()(session);
  const projects = useStore(useSidebarSync().data, (state) => state.projects);
  // Without a match the card leaves out both project lines.
  const project = projects.find(({ project_id }) => project_id === session.project_id);

  // Once per card is enough, as the key gives each chat a new one. Declared before the placing, so
  // it also runs before it.
  useLayoutEffect(() => {
    if (card.current) showInTopLayer(card.current);
  }, []);
  // Has no dependencies on purpose: any render may change the card's size or follow a move of the
  // row. A title no longer in the document can't be an anchor, so the card closes.
  useLayoutEffect(() => {
    // News may have taken the row elsewhere.
    if (!row.title.isConnected) onGone();
    else if (card.current) placeSideCard(card.current, row.title);
  });
  useLayoutEffect(() => {
    const own = row.title.getAttribute('aria-describedby') ?? '';
    // Keeps the descriptions the title already has: with `a` there and `r1` as the card's id it
    // becomes `a r1`. The cleanup writes the earlier value back, so ids of closed cards don't pile
    // up.
    row.title.setAttribute('aria-describedby', `${own} ${id}`);
    return () => row.title.setAttribute('aria-describedby', own);
  }, [row, id]);

  return (
    <div ref={card} id={id} role="tooltip" className="sb-card" {...pointer}>
      <div className="sb-card-l">
        <b className="cut">
          <AnyText>{title}</AnyText>
        </b>
        <Icon name={session.control_side === 'local' ? 'computer' : 'cloud'} size={14} />
        <small>{t(relativeTime(sessionActivityTime(session)))}</small>
      </div>
      {project && (
        <>
          <div className="sb-card-l">
            <Icon name="folder" />
            <span className="cut">{project.name ?? project.project_id}</span>
          </div>
          <div className="sb-card-l">
            <Icon name={githubReposOf(project).length > 0 ? 'github' : 'folder'} />
            <span className="cut">{projectSourceLine(project, t)}</span>
          </div>
        </>
      )}
      <div className="sb-card-l">
        <Icon name="time" />
        <span>{t(searchStatusText(session))}</span>
      </div>
    </div>
  );
}
