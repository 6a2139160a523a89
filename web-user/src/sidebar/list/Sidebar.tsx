/*
 * Draws the list of chats as one flat run of sections: heads, rows for adding a project, and
 * groups of chats. Synced projects, the order of groups and the tasks that have no chat yet go
 * into `listSections`, and `draw` turns each section that comes back into a component. What is
 * folded comes from the store in the list context, so this has to stand inside a `ListContext`, or
 * `useList` throws. Tasks are sorted into their groups here and handed down with them. A failed
 * load takes the place of the whole list only when there is nothing else to show.
 */
import { memo, useEffect, useMemo, useRef, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  projectElsewhere,
  projectOfGroup,
  sidebarTexts,
  useSidebarSync,
} from '#app/session-lists/index.ts';
import { usePendingTaskList, type PendingTask } from '#app/tasks/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, LoadingIndicator, useDelayedFlag, useRefElement } from '#kit/ui/index.ts';
import { useSidebarDragDrop } from '../drag/index.ts';
import { AddProjectRow } from './AddProjectRow.tsx';
import { partFoldKey } from './foldStore.ts';
import { useList } from './listContext.ts';
import { PartHead, type AddProject } from './PartHead.tsx';
import { listSections, type ListPart, type Section } from './sections.ts';
import { SessionGroup } from './SessionGroup.tsx';

export interface SidebarProps extends AddProject {
  /** There is no cloud server yet, which projects in the cloud need. */
  isCloudLocked?: boolean;
}

/** As many as a window shows when most are open. The others follow a moment later. */
const FIRST_SECTIONS = 6;

/** An account without chats looks the same as one whose chats are on their way. */
const QUIET_MS = 1000;

/** Every chat: the pinned ones, those of each project, and the others. */
export const Sidebar = memo(function Sidebar(props: SidebarProps) {
  const { isCloudLocked = false, ...adding } = props;
  const t = useT();
  // The newest first. Once a task has its chat, that has a row of its own.
  const pending = usePendingTaskList()
    .filter(({ isDelivered }) => !isDelivered)
    .toReversed();
  const { fold, view } = useList();
  // Until this has read the stored list, only what was folded since the store was made counts.
  // Running it again is harmless, because the store hands out the promise of its first read.
  useEffect(() => void fold.hydrate(), [fold]);
  const { folded } = useStore(fold);
  // A section without a part can't be folded away, so it counts as open.
  const isFolded = (part?: ListPart) => part !== undefined && folded.has(partFoldKey(part));

  const { data, reload } = useSidebarSync();
  const isLoaded = useStore(data, ({ loaded }) => loaded);
  const isSlow = useDelayedFlag(!isLoaded, QUIET_MS);
  const error = useStore(data, (state) => state.error);
  const projects = useStore(data, (state) => state.projects);
  const here = useStore(data, (state) => state.here);
  const projectsById = useMemo(
    () => new Map(projects.map((project) => [project.project_id, project])),
    [projects],
  );

  const { sidebar } = useAppServices().stores;
  const groupOrder = useStore(sidebar, (state) => state.groupOrder);
  const hasPinned = useStore(sidebar, ({ pinned }) => pinned.length > 0);
  const hasChats = useStore(sidebar, ({ groups }) =>
    Object.values(groups).some(({ length }) => length > 0),
  );
  const canDrag = useStore(view, (state) => state.canDrag);
  const list = useRef<HTMLElement>(null);
  // Dragging needs both the view's consent and an order without `flat`. `openGroup` opens the
  // group's part as well, so that the group doesn't stay hidden in a folded part.
  useSidebarDragDrop(useRefElement(list), {
    enabled: canDrag && !groupOrder.includes('flat'),
    openGroup: fold.openGroup,
  });
  // `Map.groupBy` keeps the order of `pending`, so the newest task also comes first within its
  // group. A group without tasks has no entry and gets `undefined`.
  const pendingByGroup = Map.groupBy(pending, (task) => groupOfPending(task, groupOrder));

  // An error stays silent here as long as any chat or undelivered task can be shown. Otherwise
  // this is the banner, or `false`, which React draws as nothing.
  const failure = error !== undefined && !hasChats && pending.length === 0 && (
    <ErrorBanner error={error} onRetry={() => void reload()} />
  );
  // With projects listed, the banner stands above them instead. This return has to stay below the
  // last hook, since React needs the same hooks in each render.
  if (failure && projects.length === 0) return failure;

  const { onAddProject } = adding;
  // A task on its way counts as a chat, so an account's very first one isn't treated as an empty
  // list.
  const sections = listSections({
    groupOrder,
    hasPinned,
    isLoaded,
    canLocal: here.canLocal,
    hasChats: hasChats || pending.length > 0,
    canAdd: onAddProject !== undefined,
  });

  function draw(section: Section, index: number): ReactNode {
    switch (section.kind) {
      case 'head': {
        const { part } = section;
        return <PartHead key={`head:${part}`} {...adding} part={part} canLocal={here.canLocal} />;
      }
      case 'add': {
        const { part } = section;
        // In a folded part this row is dropped, while a group is still rendered and only told that
        // it is hidden.
        if (!onAddProject || isFolded(part)) return null;
        const isLocked = part === 'cloud' && isCloudLocked;
        return (
          <AddProjectRow key={`+${part}`} part={part} isLocked={isLocked} onAdd={onAddProject} />
        );
      }
      case 'group': {
        const { id, part } = section;
        // The project is `undefined` for a group without one, and for one whose project isn't
        // among those synced. `isFirst` below goes by the place among all sections, heads and add
        // rows included: with a head at 0 and groups from 1 on, the groups at 1 to 5 are first and
        // the one at 6 isn't.
        const project = projectsById.get(projectOfGroup(id) ?? '');
        return (
          <SessionGroup
            key={id}
            id={id}
            project={project}
            elsewhere={projectElsewhere(project, here) ?? undefined}
            isHidden={isFolded(part)}
            isFirst={index < FIRST_SECTIONS}
            pending={pendingByGroup.get(id)}
          />
        );
      }
      default:
        // Fails the type check when `Section` gets a kind that has no case above.
        return section satisfies never;
    }
  }

  return (
    <>
      {failure}
      <nav ref={list} className="sb" aria-label={t(sidebarTexts.navLabel)}>
        {sections.map(draw)}
      </nav>
      {isSlow && <LoadingIndicator className="sb-wait" label={t(sidebarTexts.loadingChats)} />}
    </>
  );
});

/** Its project's, as soon as that is listed. */
function groupOfPending({ group }: PendingTask, groupOrder: readonly string[]): string {
  // The first group of the task's project wins. A task without a project, or whose project has no
  // group in the order yet, goes to `flat` if that is there and to `recent` otherwise. This is
  // worked out in each render, so the task moves over once its group appears.
  return (
    groupOrder.find((id) => group !== '' && projectOfGroup(id) === group) ??
    (groupOrder.includes('flat') ? 'flat' : 'recent')
  );
}
