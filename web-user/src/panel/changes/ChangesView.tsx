/*
 * Shows what a session changed: a choice of scope, the totals, the list of files and a footer on
 * where the work is. `useSessionDiff` loads the files for the scope, while `useOpenedFiles` keeps
 * which patches are open and takes up requests that other views leave in the tab's params. Such a
 * request widens the scope, waits until the list has the file, then opens it and scrolls to it. A
 * list already loaded stays below the banner when loading it again fails.
 */
import type { SessionDiffRange } from '@qd/contracts/diff.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { selectDrawer } from '@qd/core/stores/drawer.ts';
import { useCallback, useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { deviceUnavailableReason } from '#app/services/deviceUnavailable.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { CHANGE_SCOPES, LineCount } from '#app/sessions/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, Icon, LoadingIndicator, SegmentedControl } from '#kit/ui/index.ts';
import { Unreadable } from '../files/Unreadable.tsx';
import {
  useSeenKey,
  useSessionDrawerContext,
  type SessionDrawerContext,
} from '../session-drawer/index.ts';
import { hasNoRemote, type ChangedFile } from './changedFiles.ts';
import { ChangeList } from './ChangeList.tsx';
import './changes.css';
import { changesTexts as texts } from './changesTexts.ts';
import { useFilesCall } from './filesCall.tsx';
import { loadChangesError } from './loadChangesError.ts';
import { useSessionDiff } from './useSessionDiff.ts';

/** What the agent changed in the project, in the drawer beside the chat. */
export function ChangesView(props: DrawerTabProps) {
  const context = useSessionDrawerContext(props.sessionId);
  // `Changes` is a component of its own so that its hooks, which need the session, run only once
  // there is a context.
  return context && <Changes {...props} context={context} />;
}

function Changes({ context, ...tab }: DrawerTabProps & { context: SessionDrawerContext }) {
  const { sess, agents } = context;
  const refreshKey = useSeenKey(context.refreshKey, tab.active);
  const t = useT();
  const [scope, setScope] = useState<SessionDiffRange>('all');
  const { files, error, reload } = useSessionDiff(sess.session_id, scope, refreshKey);
  // This callback is new with each render, which starts nothing anew: the effect that calls it
  // leaves it out of its dependencies.
  const { opened, reveal, toggle } = useOpenedFiles(tab, files, () => setScope('all'));
  // Undefined files are not known yet, an empty list means that nothing changed. Neither has
  // totals, a list or a footer.
  const hasFiles = files !== undefined && files.length > 0;
  // This kind of error fills the view only while there are no files to show; with files it goes
  // into the banner like others.
  const isElsewhere = deviceUnavailableReason(error) !== undefined;

  return (
    <section className="chg" aria-label={t(texts.sessionChanges)}>
      <header>
        <SegmentedControl
          label={t(texts.scope)}
          value={scope}
          options={CHANGE_SCOPES.map(([value, label]) => ({ value, label: t(label) }))}
          onChange={setScope}
          keyboard="tab"
        />
        {hasFiles && <Totals files={files} />}
      </header>
      {isElsewhere && !hasFiles ? (
        <Unreadable error={error} onRetry={reload} />
      ) : (
        <ErrorBanner error={error} onRetry={reload} format={loadChangesError} />
      )}
      {hasFiles && (
        <>
          <ChangeList
            label={t(texts.sessionChanges)}
            files={files}
            opened={opened}
            reveal={reveal}
            onToggle={toggle}
            projectId={sess.project_id}
            source={agents.source}
          />
          <Whereabouts session={sess} />
        </>
      )}
      {!hasFiles && !error && <NoFiles isLoading={!files} scope={scope} />}
    </section>
  );
}

/** The files whose patches are open. Other views ask for one by the tab's `path`. */
function useOpenedFiles(
  { sessionId, tabId, params: { path } }: DrawerTabProps,
  files: readonly ChangedFile[] | undefined,
  onAsked: () => void,
) {
  const { stores } = useAppServices();
  // Paths stay in the set when the scope or the list changes, so a file that leaves the list and
  // comes back is open again.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  // A request that still waits for its file to appear in the list.
  const [asked, setAsked] = useState<string>();
  // A new object for each request, even for the same path: `ChangeList` scrolls when the record
  // changes, not when the text does.
  const [reveal, setReveal] = useState<{ path: string }>();

  useEffect(() => {
    // Taking the request out runs this effect again with no path, and it ends here.
    if (typeof path !== 'string') return;
    // oxlint-disable-next-line react/set-state-in-effect -- the request is taken out of the tab
    setAsked(path);
    // The last turn may not have touched the file, so the scope goes to the whole session.
    onAsked();
    // It would otherwise hold for ever, and the same file couldn't be asked for again.
    const drawer = selectDrawer(sessionId)(stores.drawer.getState());
    // Empties all params of this tab; the other tabs keep their objects.
    const tabs = drawer.tabs.map((tab) => (tab.id === tabId ? { ...tab, params: {} } : tab));
    stores.drawer.restore(sessionId, { ...drawer, tabs });
    // oxlint-disable-next-line react/exhaustive-deps -- once for each request
  }, [path, sessionId, tabId, stores]);

  // The list may come later, or have the file later.
  if (asked !== undefined && files?.some(({ file }) => file.path === asked)) {
    // Set while rendering, so React renders again at once. Clearing `asked` first of all makes the
    // condition false then; otherwise this would repeat without end.
    setAsked(undefined);
    // Adds and never removes, so asking for a file that is open already leaves it open.
    setOpened(new Set(opened).add(asked));
    setReveal({ path: asked });
  }

  // Works from the set that React passes in, not from `opened`. It thus needs no dependencies and
  // stays the same function, which spares the memoized rows a render.
  const toggle = useCallback((toggled: string) => {
    setOpened((paths) => {
      const next = new Set(paths);
      // `delete` tells whether the path was there: toggling a in {a, b} gives {b}, and toggling it
      // again adds it back.
      if (!next.delete(toggled)) next.add(toggled);
      return next;
    });
  }, []);
  return { opened, reveal, toggle };
}

function Totals({ files }: { files: readonly ChangedFile[] }) {
  const t = useT();
  // Files without lines, such as images, count as a file but add 0 to both sums.
  const sumOf = (side: 'add' | 'del') => files.reduce((sum, file) => sum + file[side], 0);
  return (
    <>
      <span className="num">{t(texts.fileCount, { n: files.length })}</span>
      <span className="num">
        <LineCount add={sumOf('add')} del={sumOf('del')} />
      </span>
    </>
  );
}

function NoFiles({ isLoading, scope }: { isLoading: boolean; scope: SessionDiffRange }) {
  const t = useT();
  if (isLoading) return <LoadingIndicator fill label={t(texts.loadingChanges)} />;
  const isAll = scope === 'all';
  return (
    <div className="empty">
      <Icon name="branch" size={22} />
      <b>{t(isAll ? texts.noChangesAll : texts.noChangesLast)}</b>
      <span>{t(isAll ? texts.noChangesAllHint : texts.noChangesLastHint)}</span>
    </div>
  );
}

/** Where the work is: its branch, or that it has none elsewhere. */
function Whereabouts({ session }: { session: Session }) {
  const t = useT();
  const { git_branch: branch, git_ahead: ahead, pull_request: pull } = session;
  // Called before the early return, since hooks must run on every render. With a branch it gets no
  // project and so asks the service nothing.
  const isLocalOnly = useIsLocalOnly(branch ? undefined : session.project_id);
  if (!branch) {
    // Nothing shows until the project is known to be local only.
    return isLocalOnly && <footer className="cut">{t(texts.localNoRemote)}</footer>;
  }

  // An unknown count says nothing, 0 reads as pushed, and 3 as not pushed yet.
  const push = ahead === undefined ? '' : ` · ${t(ahead > 0 ? texts.notPushed : texts.pushed)}`;
  return (
    <footer>
      <Icon name="branch" size={14} />
      <span className="cut">
        {t(texts.branch)} {branch}
        {push}
      </span>
      {pull && safeUrl(pull.url) && (
        <ExternalLink href={pull.url}>
          <Icon name="pr" size={14} />
          {t(texts.prLink, { n: pull.number })}
          <Icon name="external" size={12} />
        </ExternalLink>
      )}
    </footer>
  );
}

function useIsLocalOnly(projectId: string | undefined): boolean {
  const call = useFilesCall();
  const { data } = useAsyncData(async () => {
    if (!projectId) return false;
    return hasNoRemote(await call('project.GetProject', { project_id: projectId }));
  }, [call, projectId]);
  // Counts as false while the answer is on its way or when it failed, so the footer makes no claim
  // without knowing.
  return data ?? false;
}
