/*
 * Shows the chat-like page on which a project's cloud environment is set up. The state lives in a
 * setup object made once per mounted page; the page opens it in an effect, reads its store and
 * passes both to the transcript and the dock. Until the project has loaded, a loading sign or an
 * error takes their place. The outer component remounts everything when the project in the route
 * changes, which the setup object relies on, since it keeps the project id it was made with.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import { useEffect, useRef, useState } from 'react';
import { Link, useNavigate, useParams } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { PageHeader, useShellActions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, Banner, Icon, LoadingIndicator, useLatest, type IconName } from '#kit/ui/index.ts';
import { createEnvSetup, type EnvSetupState } from './envSetup.ts';
import './envSetup.css';
import { chatTexts as texts } from './envSetupTexts.ts';
import { SetupDock } from './SetupDock.tsx';
import { SetupTranscript } from './SetupTranscript.tsx';
import { envWizardState } from './setupRules.ts';

/** Where a project gets its cloud environment. */
export function EnvSetupPage() {
  const { projectId = '' } = useParams();
  // Each project has a page of its own: no answer for one may show, or be stored, under another.
  return <EnvSetupPageOf key={projectId} projectId={projectId} />;
}

function EnvSetupPageOf({ projectId }: { projectId: string }) {
  const t = useT();
  const navigate = useNavigate();
  const { call } = useAppServices().api;
  const { projects } = useShellActions();
  const { plan } = useWorkspace();
  // The setup object is made once and would otherwise hold on to the first `reload`. Through the
  // ref it calls the latest one.
  const reloadProjects = useLatest(projects.reload);
  // The initializer runs on mount and not on each render, so the object and its store last as long
  // as the page.
  const [setup] = useState(() =>
    createEnvSetup({
      projectId,
      call,
      scheduler: sharedScheduler(),
      nowMs: serviceNow,
      onProjectChange: () => void reloadProjects.current(),
    }),
  );
  // What `open` returns is the effect's cleanup, run when the page goes away.
  useEffect(() => setup.open(), [setup]);
  const state = useStore(setup.store);
  const { project, loadError } = state;
  // Called before the early return below, as hooks must run in the same order on every render.
  const end = useEndInView(state);

  // A load error is shown here just while there is no project. Once there is one, the page itself
  // is rendered.
  if (!project) {
    return (
      <div className="page-main">
        <PageHeader />
        <div className="es-wait">
          {loadError === undefined ? (
            <LoadingIndicator fill label={t(texts.loading)} />
          ) : (
            <Banner tone="danger">{t(texts.loadFailed, { error: uiErrorText(loadError) })}</Banner>
          )}
        </div>
      </div>
    );
  }
  // Repeats the state with `project` known to be defined, so the parts below needn't check for it.
  const loaded = { ...state, project };
  return (
    <div className="page-main">
      <PageHeader
        actions={
          <>
            <HeaderLink to="/computer" icon="computer" label={t(texts.cloudServer)} />
            <HeaderLink to={`/projects/${projectId}/tree`} icon="folder" label={t(texts.files)} />
          </>
        }
      >
        <b className="cut">{t(texts.title, { name: project.name ?? projectId })}</b>
        <Badge title={t(texts.cloudServerTip)}>
          <Icon name="cloud" size={12} />
          {t(texts.cloudServer)}
        </Badge>
      </PageHeader>
      <div className="es-main">
        <div className="es-scroll">
          <div className="es-column">
            <SetupTranscript
              state={loaded}
              setup={setup}
              hasPlan={plan.summary !== null && plan.summary.state !== 'none'}
              onStartTask={() => void navigate(`/new/${projectId}`)}
            />
            <div ref={end} className="es-end" />
          </div>
        </div>
        <SetupDock state={loaded} setup={setup} />
      </div>
    </div>
  );
}

/** Keeps in view what has just come, at the end of the chat. */
function useEndInView({ project, definition, summary, review }: EnvSetupState) {
  const end = useRef<HTMLDivElement>(null);
  // Undefined until the project is there, so its arrival counts as a change and scrolls the page.
  const wizard = project && envWizardState(project);
  // Reduced to whether it exists, so the view jumps when a definition first comes but not at every
  // later change to it. The summary is treated the same way.
  const hasDefinition = definition !== undefined;
  const hasSummary = summary !== undefined;
  useEffect(() => {
    // The marker isn't rendered before the project has loaded, hence the optional call.
    end.current?.scrollIntoView({ block: 'end' });
  }, [wizard, hasDefinition, hasSummary, review]);
  return end;
}

interface HeaderLinkProps {
  to: string;
  icon: IconName;
  label: string;
}

function HeaderLink({ to, icon, label }: HeaderLinkProps) {
  const { hasPage } = useShellActions();
  // Leaves the link out where the shell has no page at that path, so it can't lead nowhere.
  if (!hasPage(to)) return null;
  return (
    <Link className="qd-ib" to={to} aria-label={label} data-tip={label}>
      <Icon name={icon} />
    </Link>
  );
}
