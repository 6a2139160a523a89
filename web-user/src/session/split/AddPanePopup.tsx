import type { Session } from '@qd/contracts/session.ts';
import type { RefObject } from 'react';
import { newestSessions, type ShellSessions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, Menu, MenuItem, MenuSection, MenuSeparator } from '#kit/ui/index.ts';
import { useSplitShell } from './splitContext.ts';
import type { SplitState } from './splitState.ts';
import { splitTexts as texts } from './splitTexts.ts';

const MAX_CHATS = 8;

export interface AddPanePopupProps {
  view: SplitState;
  anchor: RefObject<HTMLElement | null>;
  /** Where the pointer was, or what the user reads: the pane is too large to stand beside. */
  at: { x: number; y: number };
  isByKey: boolean;
  onClose: () => void;
  /** A session, or a new chat for null. */
  onChoose: (id: string | null) => void;
}

/** Chooses what an empty pane shows. */
export function AddPanePopup(props: AddPanePopupProps) {
  const { view, anchor, at, isByKey, onClose, onChoose } = props;
  const t = useT();
  const { sessions, projects, titleOf } = useSplitShell();
  const { lists } = useStore(sessions);
  const chats = addPaneCandidates(lists, view);
  const label = t(texts.addChat);
  return (
    <Menu
      open
      onClose={onClose}
      anchor={anchor}
      at={{ x: at.x - 120, y: at.y }}
      gap={4}
      label={label}
      autoFocus={isByKey}
      className="pg-menu"
    >
      <MenuSection>{label}</MenuSection>
      <MenuItem icon={<Icon name="edit" />} onSelect={() => onChoose(null)}>
        {t(texts.newChat)}
      </MenuItem>
      {chats.length > 0 && <MenuSeparator />}
      {chats.map((session) => {
        const { session_id: id, standalone, project_id: projectId } = session;
        const project = projects.find(({ project_id }) => project_id === projectId);
        return (
          <MenuItem
            key={id}
            icon={<Icon name={standalone ? 'chat' : 'folder'} />}
            onSelect={() => onChoose(id)}
          >
            <span className="cut">{titleOf(session)}</span>
            <small className="cut">{standalone ? t(texts.noProject) : project?.name}</small>
          </MenuItem>
        );
      })}
    </Menu>
  );
}

/** The newest chats that are in no pane yet. */
function addPaneCandidates(lists: ShellSessions, { cells }: SplitState): Session[] {
  return newestSessions(lists)
    .filter(({ session_id: id }) => !cells.includes(id))
    .slice(0, MAX_CHATS);
}
