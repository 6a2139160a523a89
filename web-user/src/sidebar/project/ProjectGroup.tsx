import type { Project } from '@qd/contracts/project.ts';
import type { ReactNode } from 'react';
import { Link, NavLink } from 'react-router';
import { SlotHost } from '#app/slots/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { useList } from '../list/listContext.ts';
import { projectTexts as texts } from './projectTexts.ts';

export interface ProjectGroupProps {
  project: Project;
  /** The computer that alone has the project's folder; empty when nobody knows which. */
  elsewhere?: string;
  /** The project's chats, as the sidebar shows them. */
  ids: readonly string[];
  isOpen: boolean;
  onFold: () => void;
  /** Stands for the chats while they are out of view. */
  mark: ReactNode;
}

/** The head of a project's chats. */
export function ProjectGroup({ project, isOpen, onFold, mark }: ProjectGroupProps) {
  const { project_id: id, name = id } = project;
  const t = useT();
  const { hasPage } = useList();
  const [page, newTask] = [`/projects/${id}`, `/new/${id}`];
  return (
    <div className="sb-ph" data-project={id}>
      <button
        type="button"
        className="sb-ph-tg"
        aria-expanded={isOpen}
        aria-label={t(isOpen ? texts.fold : texts.open, { name })}
        onClick={onFold}
      >
        <Icon name={isOpen ? 'folder-open' : 'folder'} />
      </button>
      {hasPage(page) ? (
        <NavLink to={page} className="sb-ph-name cut">
          {name}
        </NavLink>
      ) : (
        <span className="sb-ph-name cut" onClick={onFold}>
          {name}
        </span>
      )}
      <SlotHost name="sidebar.projectSync" props={{ projectId: id }} />
      <span className="sb-end">
        {!isOpen && mark}
        <span className="sb-acts">
          {hasPage(newTask) && (
            <Link
              to={newTask}
              className="qd-ib qd-ib--sm"
              aria-label={t(texts.newTaskIn, { name })}
              data-tip={t(texts.newTask)}
            >
              <Icon name="edit" size={14} />
            </Link>
          )}
        </span>
      </span>
    </div>
  );
}
