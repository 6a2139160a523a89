import type { Project } from '@qd/contracts/project.ts';
import type { SubmitEvent } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useForm } from '#app/typed/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Input, SettingsRow, SettingsSection, Status } from '#kit/ui/index.ts';
import { useDeleteProject } from '../delete/index.ts';
import { ProjectExportSection } from '../export/index.ts';
import { ProjectTile } from '../list/ProjectTile.tsx';
import { projectTexts } from '../texts.ts';
import { EnvironmentSection } from './EnvironmentSection.tsx';
import { GitBehaviourRows } from './GitBehaviourRows.tsx';
import './options.css';
import { ProjectSourcesRows, type ProjectSourcesRowsProps } from './ProjectSourcesRows.tsx';
import { ProjectVariablesSection } from './ProjectVariablesSection.tsx';
import { projectSettingsTexts as texts } from './settingsTexts.ts';
import { settingsFormOf, settingsPatch } from './settingsValues.ts';

const MAX_NAME_LENGTH = 64;
const MAX_DESCRIPTION_LENGTH = 500;

export interface ProjectSettingsFormProps extends Pick<ProjectSourcesRowsProps, 'onAddFolder'> {
  project: Project;
  /** The project has changed: it has to be loaded again. */
  onChanged: () => Promise<void>;
  /** The same, and lists that show its name too. */
  onSaved: () => Promise<void>;
}

/** Everything about a project that can be changed. Give it the project's id as its key. */
export function ProjectSettingsForm(props: ProjectSettingsFormProps) {
  const { project, onAddFolder, onChanged, onSaved } = props;
  const { project_id: projectId, sources = [], run_location } = project;
  const localOnly = run_location === 'local';
  const t = useT();
  const { call } = useAppServices().api;
  const stored = settingsFormOf(project);
  const form = useForm(
    `project:${projectId}`,
    { ...stored, removed: [] as readonly string[] },
    { isEdit: true },
  );
  const { values, change, isSaving, error } = form;
  const deletion = useDeleteProject();

  // Another device may have removed one of them meanwhile.
  const removed = values.removed.filter((id) => sources.some(({ source_id }) => source_id === id));
  const patch = settingsPatch(stored, form.changes);
  const hasPatch = Object.keys(patch).length > 0;
  const isDirty = hasPatch || removed.length > 0;

  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const isSaved = await form.save(async () => {
      for (const source_id of removed) {
        await call('project.DetachSource', { project_id: projectId, source_id });
      }
      if (hasPatch) await call('project.UpdateProject', { project_id: projectId, ...patch });
      await onSaved();
    });
    // Some of it may be done.
    if (!isSaved) await onChanged();
  }

  return (
    <>
      <form className="sgroup po-info" aria-label={t(texts.info)} onSubmit={save}>
        <SettingsRow title={t(commonWords.name)} wide>
          <WorkspaceChip />
          <span aria-hidden>/</span>
          <Input
            aria-label={t(texts.projectName)}
            maxLength={MAX_NAME_LENGTH}
            autoComplete="off"
            spellCheck={false}
            value={values.name}
            onChange={({ target }) => change({ name: target.value })}
          />
        </SettingsRow>
        <SettingsRow title={t(texts.desc)} sub={t(texts.descSub)} className="po-row">
          <Input
            aria-label={t(texts.descLabel)}
            placeholder={t(texts.descPh)}
            maxLength={MAX_DESCRIPTION_LENGTH}
            disabled={isSaving}
            value={values.desc}
            onChange={({ target }) => change({ desc: target.value })}
          />
        </SettingsRow>
        <ProjectSourcesRows
          projectId={projectId}
          sources={sources}
          localOnly={localOnly}
          onAddFolder={onAddFolder}
          removed={removed}
          onChanged={() => void onChanged()}
          rootName={localOnly ? project.local_display_name : undefined}
          onRemove={(id) => change({ removed: [...removed, id] })}
          between={
            <GitBehaviourRows
              sources={sources}
              values={values}
              defaultBranch={project.default_branch}
              onChange={change}
              disabled={isSaving}
            />
          }
        />
        <div className="srow">
          <Status as="span" className="po-none">
            {isDirty && t(commonWords.unsaved)}
          </Status>
          <span className="sp" />
          <Button variant="ghost" disabled={!isDirty || isSaving} onClick={form.discard}>
            {t(texts.discard)}
          </Button>
          <Button
            type="submit"
            variant="primary"
            busy={isSaving}
            disabled={!isDirty || values.name.trim() === ''}
          >
            {t(commonWords.save)}
          </Button>
        </div>
      </form>
      {error !== undefined && (
        <Banner tone="danger">{t(projectTexts.failed, { error: uiErrorText(error) })}</Banner>
      )}
      <EnvironmentSection projectId={projectId} localOnly={localOnly} />
      <ProjectVariablesSection projectId={projectId} />
      <SettingsSection title={t(projectTexts.deleteProject)} />
      <div className="sgroup">
        <SettingsRow title={t(projectTexts.deleteProject)} sub={t(texts.deleteSub)}>
          <Button variant="danger" disabled={isSaving} onClick={() => deletion.open(project)}>
            {t(texts.deleteProjectEllipsis)}
          </Button>
        </SettingsRow>
      </div>
      <ProjectExportSection
        projectId={projectId}
        projectName={project.name ?? projectId}
        local={localOnly}
      />
      {deletion.element}
    </>
  );
}

/** Whose project it is. */
function WorkspaceChip() {
  const t = useT();
  const name = useWorkspace().workspace.name?.trim();
  return (
    <span className="po-owner">
      <ProjectTile name={name || t(texts.me)} size="sm" />
      <span className="cut">{name || t(texts.myWorkspace)}</span>
    </span>
  );
}
