/*
 * Shows a searchable menu of projects to move a chat to, with entries for Recents and a new
 * project. On the first render it takes a snapshot of the projects and judges each by the same
 * rules that moving uses; typing then filters that snapshot. Choosing an item, by click or by
 * Enter in the search field, leads to `move`, which hands the work to `moveSession` and afterwards
 * brings the keyboard back to the chat's row.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useRef, useState, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { moveSession } from '#app/session-actions/index.ts';
import {
  moveCheck,
  moveContext,
  projectSourceLine,
  sessionFamily,
  sessionHomeGroup,
  sidebarTexts as texts,
  useSidebarSync,
} from '#app/session-lists/index.ts';
import { sessionSide } from '#app/sessions/sessionState.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Icon,
  Menu,
  MenuItem,
  MenuList,
  MenuSearch,
  MenuSection,
  MenuSeparator,
  useToast,
} from '#kit/ui/index.ts';
import './search.css';

export interface SessionMovePickerProps {
  session: Session;
  /** It opens here while no row of the chat is in view. */
  anchor: RefObject<HTMLElement | null>;
  onClose: () => void;
  /** Without it no new project is offered. */
  onNewProject?: () => void;
}

/**
 * One project as offered, worked out once. `isHere` and `isRefused` both disable the item, but a
 * refused one shows its reason in full, while a source may be cut short.
 */
interface Choice {
  project: Project;
  /** The chat shows here already. */
  isHere: boolean;
  /** Why the chat can't go there, else where the project comes from. */
  line: string;
  isRefused: boolean;
  /**
   * Name and source in lower case, so that typing "a/x" finds a project by its repository.
   */
  searched: string;
}

/** Moves a chat to another project or to Recents. What it offers stays the same while it is open. */
export function SessionMovePicker(props: SessionMovePickerProps) {
  const { session, onClose, onNewProject } = props;
  const { session_id: id } = session;
  const t = useT();
  const toast = useToast();
  const { stores, platform } = useAppServices();
  const sync = useSidebarSync();
  // The function runs on the first render only. It reads the session, the stores and the
  // translation, so those must be set up above this line.
  const [{ home, choices }] = useState(listChoices);
  // Fixed at opening as well: once the chat has moved, its row is elsewhere, and the menu would
  // jump after it.
  const [anchor] = useState(() => ({ current: rowInView(id) ?? props.anchor.current }));
  const [query, setQuery] = useState('');
  // Points to the item that Enter clicks; null when nothing found can be chosen, and Enter then
  // does nothing.
  const firstUsable = useRef<HTMLButtonElement>(null);

  function listChoices() {
    const all = moveContext(sync, stores);
    // The rules look at a chat's family only: found once, not among all chats for each project.
    const context = { ...all, sessions: sessionFamily(all.sessions, id) };
    // Null stands for Recents, and the item for moving there is then left out.
    const homeGroup = sessionHomeGroup(session, context.groups);
    const projects = sync.model().parts.flatMap((part) => part.projects);
    return {
      home: homeGroup,
      choices: projects.map(({ project }): Choice => {
        const isHere = project.project_id === homeGroup;
        // An empty text means the move is allowed. The project the chat is in isn't checked, so it
        // shows its source and not a refusal.
        const refusal = isHere ? '' : moveCheck(session, project.project_id, context, t);
        const source = projectSourceLine(project, t);
        const searched = `${project.name ?? ''} ${source}`.toLowerCase();
        return { project, isHere, line: refusal || source, isRefused: refusal !== '', searched };
      }),
    };
  }

  // `target` is a project's id, or null for Recents.
  function move(target: string | null): void {
    const { confirm } = platform;
    moveSession({ stores, sync, toast, confirm }, id, target);
    // Its row has gone to another group, and the keyboard goes with it.
    setTimeout(() => {
      // Acts only if the focus has fallen back to the body; if something else has taken it by
      // then, it stays there.
      if (document.activeElement === document.body) rowInView(id)?.focus();
    });
  }

  const words = query.trim().toLowerCase();
  // An empty search matches everything, as each text includes the empty string.
  const found = choices.filter(({ searched }) => searched.includes(words));
  // The first match that can be chosen, not simply the first match. It is compared by identity
  // below, which works because the snapshot's objects stay the same between renders.
  const first = found.find(({ isHere, isRefused }) => !isHere && !isRefused);
  const title = t(texts.movePickTitle);
  return (
    <Menu
      open
      onClose={onClose}
      anchor={anchor}
      label={title}
      className="mp"
      header={
        <>
          <MenuSection head>{title}</MenuSection>
          <MenuSearch
            label={t(texts.searchProjects)}
            query={query}
            onChange={setQuery}
            onEnter={() => firstUsable.current?.click()}
          />
        </>
      }
    >
      <MenuList
        label={title}
        emptyText={t(words === '' ? texts.noProjects : texts.noMatchProjects)}
      >
        {found.map((choice) => {
          const { project, isHere, isRefused, line } = choice;
          const { project_id, name = project_id } = project;
          return (
            <MenuItem
              key={project_id}
              ref={choice === first ? firstUsable : undefined}
              icon={<Icon name={sessionSide(project) === 'local' ? 'computer' : 'cloud'} />}
              meta={isHere ? <Icon name="check" /> : undefined}
              aria-current={isHere || undefined}
              aria-disabled={isHere || isRefused || undefined}
              onSelect={() => move(project_id)}
            >
              <span className="cut">{name}</span>
              <small className={isRefused ? undefined : 'cut'}>{line}</small>
            </MenuItem>
          );
        })}
      </MenuList>
      {home !== null && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="history" />} onSelect={() => move(null)}>
            {t(texts.moveToRecent)}
          </MenuItem>
        </>
      )}
      {onNewProject && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="plus" />} onSelect={onNewProject}>
            {t(texts.newProject)}
          </MenuItem>
        </>
      )}
    </Menu>
  );
}

/**
 * Finds the chat's row that can be seen, as it may have several or none.
 */
function rowInView(id: string): HTMLElement | undefined {
  // The id is escaped so that quotes or backslashes in it can't break the selector.
  const rows = document.querySelectorAll<HTMLElement>(`[data-sid="${CSS.escape(id)}"] > .sb-th`);
  // Rows hidden by `visibility` are passed over too, which `checkVisibility` wouldn't do without
  // the option. Being scrolled out of sight doesn't count as hidden.
  return [...rows].find((row) => row.checkVisibility({ visibilityProperty: true }));
}
