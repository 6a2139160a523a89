/*
 * Draws a project's row in the sidebar and holds the state that its menu, hover card and new task
 * button share. The pointer or the focus coming near starts the lookup of the device's name;
 * showing the card or opening the menu loads the project's details, which both then use. Menu and
 * card exclude each other: opening the menu hides the card, and an open menu blocks it. Pinning,
 * moving, deleting and opening pages are handed to the functions that `useList` provides.
 */
import type { Project } from '@qd/contracts/project.ts';
import {
  useId,
  useRef,
  useState,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react';
import { Link, NavLink } from 'react-router';
import { useCaps } from '#app/platformHooks.ts';
import { SlotHost } from '#app/slots/index.ts';
import { ProjectMenu } from '#projects/list/index.ts';
import { noDeviceText, runsOnText, useDeviceName } from '#computer/devices/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton, useLongPress } from '#kit/ui/index.ts';
import { useList } from '../list/listContext.ts';
import { PinButton } from '../marks/PinButton.tsx';
import { ProjectCard } from './ProjectCard.tsx';
import { ProjectFacts } from './ProjectFacts.tsx';
import { projectTexts as texts } from './projectTexts.ts';
import { useHoverCard } from './useHoverCard.ts';
import { useProjectDetails } from './useProjectDetails.ts';

export interface ProjectGroupProps {
  project: Project;
  /** The computer that alone has the project's folder; empty when nobody knows which. */
  elsewhere?: string;
  isOpen: boolean;
  onFold: () => void;
  /** Stands for the chats while they are out of view. */
  mark: ReactNode;
}

/** The head of a project's chats, with all that can be done with the project. */
export function ProjectGroup({ project, elsewhere, isOpen, onFold, mark }: ProjectGroupProps) {
  // A project without a name goes by its id in the row, in labels and on the card.
  const { project_id: id, name = id, pinned = false } = project;
  const t = useT();
  const { isClient } = useCaps();
  const { view, pages, openPage, pinProject, projectMoves, deleteProject } = useList();
  const canDrag = useStore(view, (state) => state.canDrag);
  const nameId = useId();
  const row = useRef<HTMLDivElement>(null);
  const more = useRef<HTMLButtonElement>(null);

  /** Nobody asks for a device's name before somebody comes near. */
  const [isNear, setNear] = useState(false);
  // Undefined asks for nothing, both while nobody is near and when the project isn't bound to
  // another computer.
  const deviceName = useDeviceName(isNear ? elsewhere : undefined);
  // Card and menu read the same `details`, so what one has loaded is there for the other at once.
  const [details, loadDetails] = useProjectDetails(id);
  // Undefined means closed. An object without `at` opens the menu at the "more" button, one with
  // `at` where the pointer was.
  const [menu, setMenu] = useState<{ at?: { x: number; y: number } }>();
  // `onShow` runs when the card appears, not on entering the row, so a pointer that merely crosses
  // the list sends no requests.
  const card = useHoverCard({ isBlocked: menu !== undefined, onShow: loadDetails });
  const pin = () => pinProject(id, !pinned);

  // Every way to the menu ends here. The card is hidden first, which also stops a timer that is
  // still waiting to show it. The details are asked for last, and the menu makes do with the
  // list's own sources until they arrive.
  function openMenu(at?: { x: number; y: number }): void {
    card.hide();
    setMenu({ at });
    loadDetails();
  }
  // Takes no arguments on purpose: given directly as a handler, `openMenu` could receive an event
  // as its position.
  const openBeside = () => openMenu();
  const longPress = useLongPress(openBeside);

  // Up and down open the menu as a menu button should. An open menu is left alone, and
  // `preventDefault` keeps the page from scrolling. Enter and space need nothing here, as they
  // click the button.
  function openByArrow(event: KeyboardEvent): void {
    if (menu || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return;
    event.preventDefault();
    openBeside();
  }
  // Where `isClient` is false the browser's own context menu appears. An event that something
  // inside the row has already handled is left alone too.
  function openByRightClick(event: MouseEvent): void {
    if (!isClient || event.defaultPrevented) return;
    event.preventDefault();
    openMenu({ x: event.clientX, y: event.clientY });
  }
  // Undefined where there is no settings page; card and menu both get it that way, and the card
  // then leaves its edit button out.
  const edit = pages.hasProjectSettings ? () => openPage(`/projects/${id}/settings`) : undefined;

  // `card.hover` brings handlers for moving and leaving, so entering is free for `setNear`.
  // React's `onFocus` bubbles, so reaching any control in the row by keyboard counts as near too.
  // Dragging hides the card, and the link isn't draggable itself, so that the row is what gets
  // dragged.
  return (
    <>
      <div
        ref={row}
        className="sb-ph"
        data-project={id}
        data-menu={menu !== undefined || undefined}
        draggable={canDrag || undefined}
        onDragStart={card.hide}
        onFocus={() => setNear(true)}
        onContextMenu={openByRightClick}
        {...card.hover}
        onPointerEnter={() => setNear(true)}
      >
        <button
          type="button"
          className="sb-ph-tg"
          aria-expanded={isOpen}
          aria-label={t(isOpen ? texts.fold : texts.open, { name })}
          onClick={onFold}
        >
          <Icon name={isOpen ? 'folder-open' : 'folder'} />
        </button>
        {pages.hasProject ? (
          <NavLink
            {...longPress}
            id={nameId}
            draggable={false}
            to={`/projects/${id}`}
            className="sb-ph-name cut"
          >
            {name}
          </NavLink>
        ) : (
          <span {...longPress} id={nameId} className="sb-ph-name cut" onClick={onFold}>
            {name}
          </span>
        )}
        <SlotHost name="sidebar.projectSync" props={{ projectId: id }} />
        <span className="sb-end">
          {!isOpen && mark}
          <span className="sb-acts">
            <PinButton isPinned={pinned} rowNameId={nameId} onToggle={pin} />
            <IconButton
              ref={more}
              icon={<Icon name="more" size={14} />}
              size="sm"
              label={t(texts.actionsFor, { name })}
              data-tip={t(texts.actions)}
              aria-haspopup="menu"
              aria-expanded={menu !== undefined}
              onClick={() => (menu ? setMenu(undefined) : openBeside())}
              onKeyDown={openByArrow}
            />
            {pages.hasNewTask && (
              <NewTaskLink id={id} name={name} elsewhere={elsewhere} deviceName={deviceName} />
            )}
          </span>
        </span>
      </div>

      {menu && (
        <ProjectMenu
          project={{ ...project, sources: details.project?.sources ?? project.sources }}
          anchor={more}
          at={menu.at}
          isHere={elsewhere === undefined}
          onClose={() => setMenu(undefined)}
          onPin={pin}
          moves={projectMoves(id)}
          onEdit={edit}
          onDelete={() => deleteProject(project)}
        />
      )}
      {card.isShown && (
        <ProjectCard label={name} row={row} hover={card.hover} onHide={card.hide}>
          <ProjectFacts
            project={project}
            details={details}
            elsewhere={elsewhere}
            deviceName={deviceName}
            onPin={pin}
            onEdit={edit}
          />
        </ProjectCard>
      )}
    </>
  );
}

/**
 * `elsewhere` has three cases: undefined for a project usable here, empty when the computer is
 * unknown, else the computer's id.
 */
interface NewTaskLinkProps {
  id: string;
  name: string;
  elsewhere?: string;
  deviceName?: string;
}

/**
 * An unknown computer gives a button that does nothing but tell why in its tip; otherwise it is a
 * link to the new task page, and the tip names the other computer if there is one.
 */
function NewTaskLink({ id, name, elsewhere, deviceName }: NewTaskLinkProps) {
  const t = useT();
  const label = t(texts.newTaskIn, { name });
  // Compared with the empty string and not just tested for falsity, since undefined must lead to
  // the link.
  if (elsewhere === '') {
    return (
      <IconButton
        icon={<Icon name="edit" size={14} />}
        size="sm"
        label={label}
        data-tip={t(noDeviceText)}
        aria-disabled
      />
    );
  }
  // A real link, so it can also be opened in a new tab. Its label names the project, which the tip
  // doesn't.
  return (
    <Link
      to={`/new/${id}`}
      draggable={false}
      className="qd-ib qd-ib--sm"
      aria-label={label}
      data-tip={
        elsewhere === undefined
          ? t(texts.newTask)
          : t(texts.newTaskWhere, { where: t(runsOnText(deviceName)) })
      }
    >
      <Icon name="edit" size={14} />
    </Link>
  );
}
