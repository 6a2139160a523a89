import type { Project } from '@qd/contracts/project.ts';
import { useRef, useState, type ReactNode, type RefObject } from 'react';
import { useCaps, useRegisteredDevice } from '#app/platformHooks.ts';
import { useOfflineDeviceIds } from '#computer/machines/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Icon,
  Menu,
  MenuItem,
  MenuList,
  MenuSearch,
  MenuSeparator,
  returnFocus,
} from '#kit/ui/index.ts';
import { newTaskTexts as texts } from './newTaskTexts.ts';
import { otherDeviceOf, projectSourceLine, type StripHere } from './projectSource.ts';
import './projectStrip.css';

/** The choice of a chat outside any project. */
export const NO_PROJECT = '__none__';

export interface ProjectStripProps {
  /** Absent until they are known. */
  projects: readonly Project[] | undefined;
  /** The project's id, or `NO_PROJECT`. */
  value: string | undefined;
  onChange: (value: string) => void;
  /** Without it no new project is offered. */
  onNewProject?: () => void;
  /** Why a project can't be chosen. */
  folderReason?: (projectId: string) => string | undefined;
  here?: StripHere;
  /** The choice of where the task runs. */
  children?: ReactNode;
}

/** The line above the composer of a new task: its project, and where it runs. */
export function ProjectStrip({ children, ...choice }: ProjectStripProps) {
  return (
    <div className="nt-strip" data-writing>
      <ProjectChoice {...choice} />
      {children ?? <ModeLabel />}
    </div>
  );
}

/** Says where the task runs, when there is nothing to choose: on the cloud server or a device. */
export function ModeLabel({ device }: { device?: string }) {
  const t = useT();
  return (
    <span className="nt-mode">
      <Icon name={device ? 'computer' : 'cloud'} />
      <span className="cut">{device || t(texts.cloudServer)}</span>
    </span>
  );
}

function ProjectChoice(props: Omit<ProjectStripProps, 'children'>) {
  const { projects, value } = props;
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const ownHere = useStripHere();
  const here = props.here ?? ownHere;
  const hasOthers = projects?.some((project) => otherDeviceOf(project, here)) ?? false;
  const offlineIds = useOfflineDeviceIds(isOpen && hasOthers);

  const name = projects?.find(({ project_id }) => project_id === value)?.name;
  let shown = name ?? t(texts.chooseProject);
  let label = name ? t(texts.projectNamed, { name }) : shown;
  if (value === NO_PROJECT) {
    shown = t(texts.noProject);
    label = t(texts.projectNone);
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        className="qd-chip"
        aria-label={label}
        aria-haspopup="menu"
        data-kb-open="project"
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon name="folder" />
        <span className="cut">{shown}</span>
        <Icon name="chev-down" size={12} />
      </button>
      {isOpen && (
        <ProjectMenu
          {...props}
          here={here}
          offlineIds={offlineIds}
          anchor={button}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

function useStripHere(): StripHere {
  const { canLocalFiles } = useCaps();
  return { canLocal: canLocalFiles, deviceId: useRegisteredDevice() };
}

interface ProjectMenuProps extends Omit<ProjectStripProps, 'children' | 'here'> {
  here: StripHere;
  offlineIds: ReadonlySet<string> | undefined;
  anchor: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

function ProjectMenu(props: ProjectMenuProps) {
  const { projects, value, onChange, onNewProject, anchor, onClose } = props;
  const t = useT();
  const [query, setQuery] = useState('');
  const rows = useProjectRows(props);
  const searched = query.trim().toLowerCase();
  const matches = rows?.filter(({ name, line }) =>
    `${name} ${line}`.toLowerCase().includes(searched),
  );

  function chooseByEnter(): void {
    // Before a search, Enter keeps what is chosen.
    const id = searched ? matches?.find(({ isBlocked }) => !isBlocked)?.id : value;
    if (!id) return;
    returnFocus(anchor.current);
    onClose();
    if (id !== value) onChange(id);
  }

  return (
    <Menu
      open
      onClose={onClose}
      anchor={anchor}
      label={t(texts.chooseProject)}
      className="nt-projects"
      header={
        <MenuSearch
          label={t(texts.searchProjects)}
          query={query}
          onChange={setQuery}
          onEnter={chooseByEnter}
        />
      }
    >
      <MenuList
        label={t(texts.projects)}
        emptyText={t(emptyText({ isLoaded: projects !== undefined, isSearching: searched !== '' }))}
      >
        {matches?.map(({ id, name, line, isBlocked }) => (
          <MenuItem
            key={id}
            ref={id === value ? showInList : undefined}
            role="menuitemradio"
            aria-checked={id === value}
            disabled={isBlocked && id !== value}
            icon={<Icon name="folder" />}
            meta={id === value ? <Icon name="check" /> : undefined}
            onSelect={() => onChange(id)}
          >
            <span className="cut">{name}</span>
            <small className="cut">{line}</small>
          </MenuItem>
        ))}
      </MenuList>
      <MenuSeparator />
      {onNewProject && (
        <MenuItem icon={<Icon name="plus" />} onSelect={onNewProject}>
          {t(texts.newProject)}
        </MenuItem>
      )}
      <MenuItem
        role="menuitemradio"
        aria-checked={value === NO_PROJECT}
        icon={<Icon name="chat" />}
        meta={value === NO_PROJECT ? <Icon name="check" /> : undefined}
        onSelect={() => onChange(NO_PROJECT)}
      >
        {t(texts.noProject)}
      </MenuItem>
    </Menu>
  );
}

function emptyText({ isLoaded, isSearching }: { isLoaded: boolean; isSearching: boolean }) {
  if (!isLoaded) return commonWords.loadingEllipsis;
  return isSearching ? texts.noMatchProjects : texts.noProjects;
}

interface ProjectRow {
  id: string;
  name: string;
  /** What is wrong with it, else where it is. */
  line: string;
  isBlocked: boolean;
}

function useProjectRows({
  projects,
  here,
  offlineIds,
  folderReason,
}: ProjectMenuProps): ProjectRow[] | undefined {
  const t = useT();
  const isOffline = (deviceId: string) => offlineIds?.has(deviceId) === true;
  return projects?.flatMap((project) => {
    const { text, hidden } = projectSourceLine(project, here, isOffline, t);
    if (hidden) return [];
    const { project_id: id, name = '' } = project;
    const reason = folderReason?.(id);
    return { id, name, line: reason || text, isBlocked: Boolean(reason) };
  });
}

function showInList(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: 'nearest' });
}
