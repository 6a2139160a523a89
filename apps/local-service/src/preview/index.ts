/*
 * Runs the projects' sites and decides what a browser gets for a preview host name, all from one
 * service state. The agent or a declared server puts a site on a port; names and shares map a host
 * name to that site or to a file; the gateway calls `find` for a request and sends what it
 * returns. The destination is worked out anew for each request, so a stopped server or a paused
 * share shows at the next one. Changes of ports travel the other way, to the project's owner as an
 * event.
 */
import type { IncomingMessage } from 'node:http';
import type { PortPreview, PreviewPortsChangedEvent } from '@qd/contracts/preview.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Scenario } from '../agent/scenario.ts';
import { languageOf } from '../http/answers.ts';
import { headersOf, redirectTo } from '../http/endpoint.ts';
import { htmlPage } from '../http/html.ts';
import { ServiceError } from '../operation.ts';
import type { ServiceState } from '../state.ts';
import { createGateway, type Destination } from './gateway.ts';
import { noticePage, type Notice } from './noticePage.ts';
import { createOwnerMarks, markCookie, splitCookies, takeMark } from './ownerMarks.ts';
import { previewLink } from './previewLink.ts';
import { createPreviewNames, type Shown } from './previewNames.ts';
import { createShares, sharedBy, type StoredShare } from './shares.ts';
import { createSiteServers, type SiteServer } from './siteServers.ts';
import { siteHandlers } from './siteHandlers.ts';
import { findSiteWork, startScript } from './siteWork.ts';

export interface PreviewsOptions {
  state: ServiceState;
  log: (line: string) => void;
  firstSitePort?: number;
}

const SAMPLE_SITE = 'p_status_page';
/**
 * The limit for one server, not for the whole search: `findPage` asks them in turn, so three
 * silent ones hold it up for about 6 seconds.
 */
const FRONT_PAGE_MS = 2_000;

export type Previews = ReturnType<typeof startPreviews>;

/**
 * The running sites of the projects, and how they are looked at and shared.
 *
 *   agent ─ starts ─→ siteServers ←─ forward ─┐
 *   client ─ OpenSite ─→ previewNames ──────→ gateway ←─ browser, on a host name per site
 *          └ CreateShare ─→ shares ───────────┘
 */
export function startPreviews({ state, log, firstSitePort }: PreviewsOptions) {
  // `tellPorts` reads `servers`, which has no value until this call returns, so `onChange` must
  // not fire while the servers are being created.
  const servers = createSiteServers({ onChange: tellPorts, firstPort: firstSitePort });
  const names = createPreviewNames(state);
  const marks = createOwnerMarks(state);
  const shares = createShares(state);
  const gateway = createGateway({ find, ports: state.table('ports'), log });

  function find(name: string, request: IncomingMessage): Destination | undefined {
    // An opened name comes first, and shares are searched only when there is none. For a plain
    // request, undefined ends as the gateway's 'unknown' page.
    const shown = names.find(name);
    const share = shown ? undefined : shares.find(name);
    if (!shown && !share) return undefined;

    const { mark, path } = takeMark(request.url ?? '/') ?? {};
    // A mark in the address wins over the one in the cookie, so an expired link to a 'self' share
    // is refused even beside a valid cookie. Checking before the redirect keeps a refused mark
    // from becoming a cookie.
    const refusal = share && refusalOf(share, mark ?? splitCookies(request.headers).mark);
    if (refusal) {
      const language = languageOf(headersOf(request));
      return { kind: 'answer', answer: noticePage(refusal, language) };
    }
    // The address that the user sees, and the site, has no mark in it.
    if (mark !== undefined) {
      // `/a?x=1&__qd_preview=M` goes on to `/a?x=1`. The browser's second request then carries the
      // cookie, which passes the same check without a mark in its path.
      const answer = redirectTo(path!);
      if (share?.scope === 'self') answer.headers.set('set-cookie', markCookie(mark));
      return { kind: 'answer', answer };
    }
    return destinationOf(shown ?? sharedBy(share!), !shown);
  }

  function refusalOf(share: StoredShare, mark = ''): Notice | undefined {
    // Comes before the look at the project, so a paused share says 'paused' even when its project
    // is gone.
    if (share.status === 'paused') return 'paused';
    if (share.status !== 'active' || !state.projects.has(share.project_id)) return 'ended';
    return share.scope === 'self' && marks.userOf(mark) !== ownerOf(share.project_id)
      ? 'ownerOnly'
      : undefined;
  }

  function destinationOf(shown: Shown, isAlone: boolean): Destination | undefined {
    const { projectId } = shown;
    if (shown.kind === 'site') {
      const { port, isFramed } = shown;
      // A known name whose server has stopped still gives a destination, with `isOpen` false, and
      // so leads to the 'unreachable' notice instead of 'unknown'.
      return { kind: 'site', port, isFramed, isOpen: servers.has(projectId, port) };
    }
    const folder = state.projects.get(projectId)?.localDir;
    return folder === undefined ? undefined : { kind: 'file', folder, path: shown.path, isAlone };
  }

  function ownerOf(projectId: string): string | undefined {
    const project = state.projects.get(projectId);
    return state.workspaces.get(project?.workspace_id ?? '')?.user_id;
  }

  function previewOf({ projectId, port, sessionId }: SiteServer): PortPreview {
    const title = state.projects.get(projectId)?.name;
    return { port, preview_url: previewLink(projectId, port, title), session_id: sessionId };
  }

  function tellPorts(projectId: string, added: number[]): void {
    const userId = ownerOf(projectId);
    // The event carries the project's whole list as it stands now, with `added` beside it. Without
    // an owner nobody is told.
    const ports = servers.of(projectId).map(previewOf);
    const event: PreviewPortsChangedEvent = { project_id: projectId, added, ports };
    if (userId) state.notifyUser(userId, 'preview.ports_changed', event);
  }

  /**
   * What the browser on a workspace's server shows: the site that came up last, else that of the
   * sample project.
   */
  async function findPage(workspaceId: string): Promise<string> {
    const isThere = (projectId: string) =>
      state.projects.get(projectId)?.workspace_id === workspaceId;
    for (const { port, projectId } of servers.all().toReversed()) {
      // The address is the server's own port on localhost, not a host name of the gateway.
      if (isThere(projectId) && (await hasFrontPage(port))) return addressOf(port);
    }
    const sample = isThere(SAMPLE_SITE) ? state.projects.get(SAMPLE_SITE) : undefined;
    // Reached when no server of this workspace has a front page. A sample that belongs elsewhere,
    // has nothing to launch or comes up without a port falls through to the page below.
    const launch = sample && (await startScript({ project: sample }));
    const site = launch && (await servers.start(launch));
    if (site && 'port' in site) return addressOf(site.port);
    const page = await htmlPage('这里还没有网站在运行 No site is running here yet', '').text();
    // Unencoded, a `#` in the page would end the data address early.
    return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
  }

  // Links to shares work without anybody opening something first.
  if (shares.hasActive()) gateway.open().catch((error: unknown) => log(String(error)));

  return {
    handlers: siteHandlers({ servers, names, marks, shares, gateway, previewOf }),

    /** What the agent does when a message is about a project's site. */
    findWork(text: string, { session_id, project_id }: Session): Scenario | undefined {
      const project = state.projects.get(project_id ?? '');
      return project && findSiteWork(text, { servers, project, sessionId: session_id });
    },

    /** Makes a server known that somebody runs by themselves, so that it can be looked at. */
    async listen({ project_id, port, session_id }: ListenRequest): Promise<void> {
      // Checked first, so that no server is declared for a project that doesn't exist.
      if (!state.projects.has(project_id)) throw new ServiceError('NOT_FOUND');
      await servers.declare({ projectId: project_id, port, sessionId: session_id });
    },

    findPage,
    endSites: servers.endAll,

    /** Ends the children at once, also while the process exits. */
    leave: servers.close,
    async close(): Promise<void> {
      // Sites end at once, while the gateway has to be waited for.
      servers.close();
      await gateway.close();
    },
  };
}

const addressOf = (port: number) => `http://localhost:${port}`;

/** Some only serve data. */
async function hasFrontPage(port: number): Promise<boolean> {
  try {
    const answer = await fetch(addressOf(port), { signal: AbortSignal.timeout(FRONT_PAGE_MS) });
    // Only the status counts, so the body is dropped unread and the connection isn't held for it.
    await answer.body?.cancel();
    // True for 200 to 299 after redirects: a data server that answers 404 at `/` is passed over. A
    // refused connection or a timeout ends in the catch as false.
    return answer.ok;
  } catch {
    return false;
  }
}

export interface ListenRequest {
  project_id: string;
  port: number;
  session_id?: string;
}
