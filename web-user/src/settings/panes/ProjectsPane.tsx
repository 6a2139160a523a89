/*
 * Lists the workspace's projects and leads from each to its page or its settings. The project list
 * comes first; it is then handed to useProjectSecrets, which supplies the variable counts, so rows
 * appear before their counts do. Folder labels come from the settings host and are matched by
 * project id.
 */
import type { Project } from '@qd/contracts/project.ts';
import { memo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useLocalFolderLabels, useSettingsHost } from '#app/settings-bridge/index.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, Icon, IconButton, LoadingRow } from '#kit/ui/index.ts';
import { projectBadge, ProjectTile } from '#projects/list/index.ts';
import { projectSourceLabel, secretsTexts, useProjectSecrets } from '../secrets/index.ts';
import { useWorkspaceProjects } from '../useWorkspaceProjects.ts';
import { NothingHere } from './NothingHere.tsx';
import './panes.css';
import { workspaceTexts as texts } from './workspaceTexts.ts';

/** The projects of the workspace, with the ways to their pages and settings. */
export function ProjectsPane() {
  const t = useT();
  const { api } = useAppServices();
  const { workspace_id: workspaceId } = useSettingsHost().me.workspace;
  const { data: projects, error, loading, reload } = useWorkspaceProjects(api.call, workspaceId);
  // Called while projects may still be undefined, because hooks have to run in the same order on
  // each render and so can't wait until after the early returns below.
  const { lists } = useProjectSecrets(api.call, projects);
  const folderLabels = useLocalFolderLabels();

  // Tests for missing data, not for an error: if a list is there and a later reload fails, the
  // list stays on screen.
  if (!projects) {
    return loading ? (
      <LoadingRow card />
    ) : (
      <ErrorBanner error={error} onRetry={() => void reload()} />
    );
  }
  if (projects.length === 0) return <NothingHere icon="folders">{t(texts.noProjects)}</NothingHere>;
  return (
    <ul className="sgroup" aria-label={t(texts.projectList)}>
      {projects.map((project) => (
        <ProjectRow
          key={project.project_id}
          project={project}
          folderLabel={folderLabels[project.project_id]}
          variableCount={lists[project.project_id]?.secrets?.length}
        />
      ))}
    </ul>
  );
}

interface ProjectRowProps {
  project: Project;
  folderLabel: string | undefined;
  /** Nothing shows while it isn't known. */
  variableCount: number | undefined;
}

/** Drawn again only for its own count: those of two hundred projects come one after the other. */
const ProjectRow = memo(function ProjectRow(props: ProjectRowProps) {
  const { project, folderLabel, variableCount: n } = props;
  const { project_id: id, name = '' } = project;
  const t = useT();
  const { go } = useSettingsHost();
  // The id is encoded to stay a single path segment: 'a/b' gives /projects/a%2Fb, and the settings
  // button appends /settings to that.
  const path = `/projects/${encodeURIComponent(id)}`;
  const badge = projectBadge(project);
  const facts = [
    projectSourceLabel(project, folderLabel) || t(texts.noSource),
    badge && t(badge.label),
  ];
  return (
    <li className="srow sp-row">
      <ProjectTile name={name} />
      <span className="tx">
        <button type="button" className="sp-open" onClick={() => go?.(path)}>
          {name}
        </button>
        <small>{facts.filter(Boolean).join(' · ')}</small>
      </span>
      <span className="row-acts">
        {n !== undefined && <small>{t(secretsTexts.variables, { n })}</small>}
        <IconButton
          icon="settings"
          label={t(texts.settingsOf, { name })}
          data-tip={t(texts.projectSettings)}
          onClick={() => go?.(`${path}/settings`)}
        />
        <Icon name="chev-right" />
      </span>
    </li>
  );
});
