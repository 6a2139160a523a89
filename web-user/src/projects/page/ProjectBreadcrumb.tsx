import { Fragment, type ReactNode } from 'react';
import { Link } from 'react-router';
import { projectTreePath } from '#app/pageLinks.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { ProjectTile } from '../list/index.ts';
import { projectTexts } from '../texts.ts';
import { pageTexts as texts } from './pageTexts.ts';
import type { ProjectView } from './projectView.ts';

export interface ProjectBreadcrumbProps {
  projectId: string;
  name: string;
  branch: string;
  view: ProjectView;
  /** The folder or file that the tree shows. */
  treePath: string;
}

interface Step {
  key: string;
  content: ReactNode;
  to: string;
}

/** The way to where the user is: the last step is the page itself. */
export function ProjectBreadcrumb(props: ProjectBreadcrumbProps) {
  const { projectId, name, branch, view, treePath } = props;
  const t = useT();
  const home: Step = {
    key: 'home',
    to: `/projects/${projectId}`,
    content: (
      <>
        <ProjectTile name={name} size="sm" />
        <span className="cut">{name}</span>
      </>
    ),
  };
  const root: Step = {
    key: 'tree',
    to: projectTreePath(projectId),
    content: (
      <>
        <Icon name="branch" size={14} />
        {branch}
      </>
    ),
  };
  const steps = [{ key: 'projects', content: t(projectTexts.projects), to: '/projects' }, home];
  if (view === 'tree') steps.push(root, ...folderSteps(projectId, treePath));
  if (view === 'commits') {
    steps.push(root, { key: 'commits', content: t(projectTexts.commits), to: '' });
  }
  if (view === 'settings') {
    steps.push({ key: 'settings', content: t(projectTexts.projectSettings), to: '' });
  }

  return (
    <nav className="pr-way" aria-label={t(texts.breadcrumb)}>
      {steps.map(({ key, content, to }, index) => (
        <Fragment key={key}>
          {index > 0 && <span aria-hidden>/</span>}
          {index === steps.length - 1 ? (
            <h1 aria-current="page">{content}</h1>
          ) : (
            <Link to={to}>{content}</Link>
          )}
        </Fragment>
      ))}
    </nav>
  );
}

function folderSteps(projectId: string, treePath: string): Step[] {
  const names = treePath.split('/').filter(Boolean);
  return names.map((name, index) => {
    const path = names.slice(0, index + 1).join('/');
    return { key: `/${path}`, content: name, to: projectTreePath(projectId, path) };
  });
}
