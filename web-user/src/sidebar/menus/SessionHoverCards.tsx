import type { Session } from '@qd/contracts/session.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import { useId, useLayoutEffect, useRef, type RefObject } from 'react';
import { createPortal } from 'react-dom';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  githubReposOf,
  projectSourceLine,
  searchStatusText,
  shortAgo,
  useSidebarSync,
} from '#app/session-lists/index.ts';
import { sessionActivityTime } from '#app/sessions/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Icon, useMediaQuery } from '#kit/ui/index.ts';
import { useChatTitle } from '../session-menu/index.ts';
import './hoverCard.css';
import { useHoveredRow, type HoveredRow, type HoverOptions } from './useHoveredRow.ts';

/** Tells more about the chat whose title the pointer rests on, where there is room beside the list. */
export function SessionHoverCards({ list, isBlocked }: HoverOptions) {
  const isPhone = useMediaQuery('(max-width: 767px)');
  const { shown, hide, card } = useHoveredRow({ list, isBlocked: isBlocked || isPhone });
  const { sessions } = useAppServices().stores;
  const session = useStore(sessions, selectSession(shown?.id ?? ''));
  if (!shown || !session) return null;
  return createPortal(
    <HoverCard key={shown.id} row={shown} session={session} list={list} onGone={hide} {...card} />,
    document.body,
  );
}

interface HoverCardProps {
  row: HoveredRow;
  session: Session;
  list: RefObject<HTMLElement | null>;
  onGone: () => void;
  onPointerEnter: () => void;
  onPointerLeave: () => void;
}

function HoverCard({ row, session, list, onGone, ...pointer }: HoverCardProps) {
  const t = useT();
  const id = useId();
  const card = useRef<HTMLDivElement>(null);
  const title = useChatTitle()(session);
  const projects = useStore(useSidebarSync().data, (state) => state.projects);
  const project = projects.find(({ project_id }) => project_id === session.project_id);

  useLayoutEffect(() => {
    // News may have taken the row elsewhere.
    if (!row.title.isConnected) onGone();
    else if (card.current) placeCard(card.current, row.title, list.current);
  });
  useLayoutEffect(() => {
    row.title.setAttribute('aria-describedby', id);
    return () => row.title.removeAttribute('aria-describedby');
  }, [row, id]);

  return (
    <div ref={card} id={id} role="tooltip" className="hc" {...pointer}>
      <div className="hc-l">
        <b className="cut">
          <AnyText>{title}</AnyText>
        </b>
        <Icon name={session.control_side === 'local' ? 'computer' : 'cloud'} size={14} />
        <small>{shortAgo(sessionActivityTime(session), t)}</small>
      </div>
      {project && (
        <>
          <div className="hc-l">
            <Icon name="folder" />
            <span className="cut">{project.name ?? project.project_id}</span>
          </div>
          <div className="hc-l">
            <Icon name={githubReposOf(project).length > 0 ? 'github' : 'folder'} />
            <span className="cut">{projectSourceLine(project, t)}</span>
          </div>
        </>
      )}
      <div className="hc-l">
        <Icon name="time" />
        <span>{t(searchStatusText(session))}</span>
      </div>
    </div>
  );
}

const GAP_PX = 8;
const RAISED_PX = 6;

/** Right of the sidebar, at the height of the row. */
function placeCard(card: HTMLElement, title: HTMLElement, list: HTMLElement | null): void {
  const side = title.closest('.qd-side, .nr-side') ?? list ?? title;
  const left = side.getBoundingClientRect().right + GAP_PX;
  card.style.left = `${left}px`;
  card.style.maxWidth = `min(340px, ${innerWidth - left - GAP_PX}px)`;
  const lowest = innerHeight - card.offsetHeight - GAP_PX;
  const top = title.getBoundingClientRect().top - RAISED_PX;
  card.style.top = `${Math.max(GAP_PX, Math.min(top, lowest))}px`;
}
