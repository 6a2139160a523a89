/*
 * Loads the workspace's projects, its shared secrets and one secret list per project, and draws
 * them as groups in project order with the shared group last. Groups appear from the top as their
 * lists arrive, until a delay runs out and the remaining projects are drawn with or without
 * theirs. Names flow both ways between the levels: shared names mark the project secrets that
 * override them, and the project lists give the count of overrides on each shared one. After a
 * change, a group reloads just the list it was drawn from.
 */
import type { Project } from '@qd/contracts/project.ts';
import { memo, useMemo, useState } from 'react';
import { listSecrets } from '#app/secrets/index.ts';
import { useLocalFolderLabels } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  ErrorBanner,
  errorMessage,
  Icon,
  LoadingRow,
  PageTitle,
  SettingsSection,
  useDelayedFlag,
} from '#kit/ui/index.ts';
import { ProjectTile } from '#projects/list/index.ts';
import { useWorkspaceProjects } from '../useWorkspaceProjects.ts';
import { projectSourceLabel } from './projectSourceLabel.ts';
import { SecretGroup } from './SecretGroup.tsx';
import './secrets.css';
import { secretsTexts as texts } from './secretsTexts.ts';
import { useProjectSecrets, type SecretList } from './useProjectSecrets.ts';

/** So long the groups wait for those above them. */
const PATIENCE_MS = 1000;

export interface SecretsPaneProps {
  /** The project for which the user has come. */
  projectId?: string | undefined;
}

/** The secrets and variables of every project, and those of the workspace for all of them. */
export function SecretsPane({ projectId }: SecretsPaneProps) {
  const t = useT();
  const { call, me } = useSettingsEnv();
  const { workspace_id: workspaceId, name: workspaceName } = me.workspace;
  const folderLabels = useLocalFolderLabels();
  const projects = useWorkspaceProjects(call, workspaceId);
  // A new object on each render, so the fetch below depends on the workspace id instead; listing
  // this object there would change the dependencies every time.
  const workspaceScope = { scope: 'workspace', scope_id: workspaceId } as const;
  const shared = useAsyncData(() => listSecrets(call, workspaceScope), [call, workspaceId]);
  const { lists, reload: reloadProject } = useProjectSecrets(call, projects.data);

  // Memoized because the set goes to memoized project groups as a prop: a new one per render would
  // redraw them all. Until the shared list is there the set is empty, and no project secret is
  // marked as overriding.
  const sharedNames = useMemo(() => new Set(shared.data?.map(({ name }) => name)), [shared.data]);
  // A project whose list hasn't come counts as having no override, so the number can still grow
  // while lists arrive.
  const overridesOf = (name: string) =>
    (projects.data ?? []).filter(({ project_id: id }) =>
      lists[id]?.secrets?.some((secret) => secret.name === name),
    ).length;

  const isLoaded = projects.data !== undefined && shared.data !== undefined;
  // A group with values starts open. What stands below it waits a little, and doesn't move under the
  // pointer. One that comes later stays closed.
  const known = leading(projects.data ?? [], ({ project_id: id }) => lists[id] !== undefined);
  // With lists for the first and third of three projects, just the first is known: 1 of 3, not
  // whole. Without projects, 0 equals 0 and the page is whole as soon as the shared list is there.
  const isWhole = isLoaded && known.length === projects.data?.length;
  const isLate = useDelayedFlag(!isWhole, PATIENCE_MS);
  // Once late, the projects no longer depend on the shared list, so they appear even if that one
  // failed.
  const shown = isLate ? projects.data : isLoaded && known;
  return (
    <>
      <PageTitle title={t(texts.title)} desc={t(texts.desc)} />
      <SettingsSection
        title={t(texts.projects)}
        hint={isLoaded && t(texts.projectCount, { n: projects.data?.length ?? 0 })}
      />
      <ErrorBanner
        error={projects.error}
        format={errorMessage}
        onRetry={() => void projects.reload()}
      />
      {projects.data?.length === 0 && (
        <div className="sgroup">
          <p className="srow sv-none">{t(texts.noProjects)}</p>
        </div>
      )}
      {shown &&
        shown.map((project) => (
          <ProjectSecrets
            key={project.project_id}
            project={project}
            isWanted={project.project_id === projectId}
            folderLabel={folderLabels[project.project_id]}
            list={lists[project.project_id]}
            sharedNames={sharedNames}
            reload={reloadProject}
          />
        ))}
      {!isWhole && !(isLate && shown) && projects.error === undefined && <LoadingRow card />}
      {(isWhole || isLate) && (
        <>
          <SettingsSection title={t(texts.allProjects)} hint={t(texts.allProjectsHint)} />
          <SecretGroup
            scope={workspaceScope}
            title={workspaceName || t(texts.workspace)}
            label={t(texts.allProjects)}
            tile={
              <span className="sv-tile">
                <Icon name="grid" />
              </span>
            }
            sub={t(texts.everyProject)}
            secrets={shared.data}
            error={shared.error}
            startsOpen
            bar={<span>{t(texts.items, { n: shared.data?.length ?? 0 })}</span>}
            tagOf={({ name }) => {
              // Counted per shared name on each drawing; at zero the result is false, and no badge
              // is made.
              const n = overridesOf(name);
              return n > 0 && <Badge>{t(texts.overridden, { n })}</Badge>;
            }}
            onChanged={shared.reload}
          />
        </>
      )}
    </>
  );
}

/** The items before the first that isn't so. */
function leading<Item>(items: readonly Item[], isSo: (item: Item) => boolean): readonly Item[] {
  // Gives -1 when every item passes, also for an empty list; then the list itself is returned. If
  // the first item fails, the result is empty.
  const end = items.findIndex((item) => !isSo(item));
  return end === -1 ? items : items.slice(0, end);
}

/**
 * The memo compares these one by one by identity, so the pane must pass the same set, list and
 * function while nothing has changed.
 */
interface ProjectSecretsProps {
  project: Project;
  isWanted: boolean;
  folderLabel: string | undefined;
  list: SecretList | undefined;
  sharedNames: ReadonlySet<string>;
  /**
   * Takes the id so that one function serves all groups; a closure per project would be new on
   * each render and defeat the memo.
   */
  reload: (projectId: string) => Promise<void>;
}

/** Drawn again only for its own values: those of two hundred projects come one after the other. */
const ProjectSecrets = memo(function ProjectSecrets(props: ProjectSecretsProps) {
  const { project, isWanted, folderLabel, list, sharedNames, reload } = props;
  const { project_id: projectId, name = '' } = project;
  const t = useT();
  const { go } = useSettingsEnv();
  // Decided once, when the group is first drawn: a list that arrives or changes later neither
  // opens nor closes it. The wanted project starts open even without values.
  const [startsOpen] = useState(isWanted || (list?.secrets ?? []).length > 0);
  return (
    <SecretGroup
      ref={isWanted ? scrollIntoView : undefined}
      scope={{ scope: 'project', scope_id: projectId }}
      title={name}
      tile={<ProjectTile name={name} />}
      sub={projectSourceLabel(project, folderLabel)}
      secrets={list?.secrets}
      error={list?.error}
      startsOpen={startsOpen}
      bar={
        go && (
          <button
            type="button"
            className="sv-link"
            onClick={() => go(`/projects/${encodeURIComponent(projectId)}/settings`)}
          >
            {t(texts.projectSettings)}
          </button>
        )
      }
      tagOf={(secret) =>
        sharedNames.has(secret.name) && <Badge tone="brand">{t(texts.overrides)}</Badge>
      }
      onChanged={() => reload(projectId)}
    />
  );
});

/**
 * Stands outside the component to keep its identity: React calls a ref again when the function
 * changes, so an inline one would pull the page back on every redraw. React passes null when the
 * element goes away.
 */
function scrollIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'start' });
}
