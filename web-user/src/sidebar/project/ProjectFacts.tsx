/*
 * Draws the inside of a project's hover card: name and pin, number of chats, sources, then where
 * new tasks run, and a way to the settings. `project` comes from the caller's list and is there
 * from the first render, while `details` is filled by a request, so the sources have loading and
 * failure states of their own. The chat count is read straight from the session store and follows
 * it while the card is open. `Sources` and `RunsElsewhere` turn their part of the data into lines,
 * and both write the class `sb-card-l`, which the tests read line by line.
 */
import type { Project, ProjectSource } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { sidebarTexts, useSidebarSync } from '#app/session-lists/index.ts';
import { isListedSession } from '#app/sessions/index.ts';
import { useStore } from '#app/useStore.ts';
import { envStatusBadge, useWorkspace } from '#app/workspace/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { deviceOfflineText, runsOnText, useDeviceOffline } from '#computer/devices/index.ts';
import { chatCountOf } from '#projects/list/index.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { Button, Icon, Status } from '#kit/ui/index.ts';
import { PinButton } from '../marks/PinButton.tsx';
import { projectTexts as texts } from './projectTexts.ts';
import type { ProjectDetails } from './useProjectDetails.ts';

export interface ProjectFactsProps {
  project: Project;
  details: ProjectDetails;
  /** The computer that alone has the project's folder; empty when nobody knows which. */
  elsewhere?: string;
  /**
   * Stays undefined until the name is known; `runsOnText` gets it as it is.
   */
  deviceName?: string;
  onPin: () => void;
  /** Absent where there is no page for it. */
  onEdit?: () => void;
}

/** What a project's card tells: its chats, where it comes from and where it runs. */
export function ProjectFacts(props: ProjectFactsProps) {
  const { project, details, elsewhere, deviceName, onPin, onEdit } = props;
  const t = useT();
  const { env } = useWorkspace();
  // Also the pinned ones, which stand elsewhere in the sidebar.
  const chatCount = useStore(useAppServices().stores.sessions, ({ byId }) =>
    chatCountOf([...byId.values()].filter((chat) => isChatOf(chat, project))),
  );
  // The count is trusted for display once the sidebar's data has loaded; before that a loading
  // text stands in its place, not a number that is still growing. `chatCount` is text, so the
  // singular is chosen by comparing with '1'.
  const isLoaded = useStore(useSidebarSync().data, ({ loaded }) => loaded);
  // May be undefined, and the server line then says "None yet". That line is left out for a
  // project whose `run_location` is 'local'.
  const badge = envStatusBadge(env);
  return (
    <>
      <div className="sb-card-l">
        <Icon name="folder" />
        <b className="cut">{project.name ?? project.project_id}</b>
        <PinButton isPinned={project.pinned ?? false} onToggle={onPin} />
      </div>
      <div className="sb-card-l">
        {isLoaded
          ? t(chatCount === '1' ? texts.task : texts.tasks, { n: chatCount })
          : t(texts.loadingTasks)}
      </div>
      <hr />
      <Sources details={details} />
      {elsewhere !== undefined && <RunsElsewhere elsewhere={elsewhere} deviceName={deviceName} />}
      {project.run_location !== 'local' && (
        <div className="sb-card-l">
          {t(texts.server, { status: t(badge?.label ?? texts.noServer) })}
        </div>
      )}
      {onEdit && (
        <>
          <hr />
          <Button variant="ghost" size="sm" onClick={onEdit}>
            {t(texts.edit)}
          </Button>
        </>
      )}
    </>
  );
}

/**
 * Belonging to the project isn't enough: `isListedSession` must also accept the chat, or it isn't
 * counted.
 */
function isChatOf(chat: Session, { project_id: id }: Project): boolean {
  return chat.project_id === id && isListedSession(chat);
}

/**
 * Without a project the error decides between loading and failure. Once a project has been loaded
 * it is shown even if a later request failed, because `useProjectDetails` keeps the former answer
 * beside the error.
 */
function Sources({ details: { project, error } }: { details: ProjectDetails }) {
  const t = useT();
  if (!project) {
    return error === undefined ? (
      <Status as="div" isLoading className="sb-card-l">
        {t(texts.loadingSources)}
      </Status>
    ) : (
      <div className="sb-card-l" role="alert">
        {t(texts.sourcesFailed, { error: uiErrorText(error) })}
      </div>
    );
  }
  // The folder's name falls back to the project's name, and that to empty text, so the line below
  // never prints "undefined".
  const { name = '', run_location, local_display_name = name } = project;
  // The folder that a local project is in isn't among its sources.
  const own = `${t(sidebarTexts.srcHere)} · ${local_display_name}`;
  // A local project gets its own folder as a first, made-up source. With the folder 'tide' and one
  // GitHub source the lines are "Local · tide" and the repository's name. The made-up entry has no
  // `source_id`, so its index serves as key.
  const all: ProjectSource[] = [
    ...(run_location === 'local' ? [{ kind: 'local_folder', local_display_name: own }] : []),
    ...(project.sources ?? []),
  ];
  // Reached for projects that aren't local and have no sources, as a local one has at least its
  // own folder.
  if (all.length === 0) return <div className="sb-card-l">{t(texts.noSources)}</div>;
  return all.map((source, index) => (
    <div key={source.source_id ?? index} className="sb-card-l">
      <Icon name={source.kind === 'github' ? 'github' : 'folder'} />
      <span className="cut">{sourceText(source, t)}</span>
    </div>
  ));
}

/**
 * Picks the most telling text a source has. The name must be present as well as the kind fit;
 * otherwise the source is described as an upload, with its path if there is one: 'maps' gives
 * "Uploaded · maps".
 */
function sourceText(source: ProjectSource, t: Translate): string {
  const { kind, repo_full_name, local_display_name, path } = source;
  if (kind === 'github' && repo_full_name) return repo_full_name;
  if (kind === 'local_folder' && local_display_name) return local_display_name;
  return path ? t(texts.uploadedFrom, { path }) : t(texts.uploaded);
}

function RunsElsewhere({ elsewhere, deviceName }: { elsewhere: string; deviceName?: string }) {
  const t = useT();
  // Stands before the early return, since hooks must run in the same order on each render, even
  // when `elsewhere` is empty.
  const isOffline = useDeviceOffline(elsewhere, true);
  if (elsewhere === '') return <div className="sb-card-l">{t(texts.noDevice)}</div>;
  // One text is put into another: "Runs on “Studio Mac”" becomes "New tasks: Runs on “Studio
  // Mac”", and the offline note is added after it.
  const where = t(texts.newTasks, { where: t(runsOnText(deviceName)) });
  return (
    <div className="sb-card-l">{isOffline ? `${where} · ${t(deviceOfflineText)}` : where}</div>
  );
}
