/*
 * Answers the operations that open, list, share and revoke previews. Each handler that opens or
 * shares first resolves the project, then checks the port or path, and only then asks `names` or
 * `shares` for a host name, which `gateway` turns into an origin. Links for the owner carry a mark
 * issued for the user, except the framed one; a share's link is the origin and path alone.
 */
import type {
  ListPreviewPortsResponse,
  PortPreview,
  PreviewLink,
  PreviewPort,
} from '@qd/contracts/preview.ts';
import type { ListSharesResponse, Share, ShareScope } from '@qd/contracts/share.ts';
import {
  owns,
  projectOf,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { invalid, readFlag, readInteger, readText, requireText } from '../params.ts';
import type { Project } from '../state.ts';
import { filePathname, readShownFile } from './fileAnswer.ts';
import type { Gateway } from './gateway.ts';
import { withMark, type OwnerMarks } from './ownerMarks.ts';
import type { PreviewNames } from './previewNames.ts';
import { SHELL_PATH } from './shellAnswer.ts';
import { shownShare, type Shares, type StoredShare } from './shares.ts';
import type { SiteServer, SiteServers } from './siteServers.ts';

export interface PreviewParts {
  servers: SiteServers;
  names: PreviewNames;
  marks: OwnerMarks;
  shares: Shares;
  gateway: Gateway;
  /** How a chat links to a server. */
  previewOf: (server: SiteServer) => PortPreview;
}

/**
 * `satisfies` checks that each entry is a real scope, while the wider type lets `readChoice`
 * compare it with any string.
 */
const SCOPES: readonly string[] = ['self', 'link', 'public'] satisfies ShareScope[];
const MAX_SHARE_DAYS = 30;

/** Opening, listing and sharing the sites and files of projects. */
export function siteHandlers(parts: PreviewParts) {
  const { servers, names, marks, shares, gateway, previewOf } = parts;

  return {
    'preview.ListPorts'(params, context): ListPreviewPortsResponse {
      const found = servers.of(projectOf(params, context).project_id);
      return { ports: found.map(portOf), previews: found.map(previewOf) };
    },

    /** Also while nothing listens there: the page then says so, and shows the site when it is back. */
    async 'preview.OpenSite'(params, context): Promise<PreviewLink> {
      const { project_id: projectId } = projectOf(params, context);
      const port = readPort(params);
      const isFramed = readFlag(params, 'frame') ?? false;
      const path = readSitePath(params);
      const origin = await gateway.originOf(
        names.handOut({ kind: 'site', projectId, port, isFramed }),
      );
      // The site's path travels as one encoded parameter: `/a?b=1` becomes `?path=%2Fa%3Fb%3D1`,
      // so its own query doesn't mix with the shell's.
      if (isFramed) return { url: `${origin}${SHELL_PATH}?path=${encodeURIComponent(path)}` };
      return { url: withMark(origin + path, marks.issue(context.user.user_id)) };
    },

    async 'preview.OpenFile'(params, context): Promise<PreviewLink> {
      const project = projectOf(params, context);
      // The file has to be readable before a name is handed out for it.
      const path = await readFilePath(params, project);
      const { project_id: projectId } = project;
      const origin = await gateway.originOf(names.handOut({ kind: 'file', projectId, path }));
      return { url: withMark(origin + filePathname(path), marks.issue(context.user.user_id)) };
    },

    async 'preview.CreateShare'(params, context): Promise<Share> {
      const project = projectOf(params, context);
      const kind = readChoice(params, 'kind', ['site', 'file']) as Share['kind'];
      const scope = readChoice(params, 'scope', SCOPES) as ShareScope;
      // A missing value becomes 0 and fails the range check, so a share can't be made without an
      // end.
      const days = readInteger(params, 'expires_in_days') ?? 0;
      if (days < 1 || days > MAX_SHARE_DAYS) throw invalid('expires_in_days');
      // A site's target is its port and the path is separate; a file's target is its path, from
      // which the link's path is made.
      const target = kind === 'site' ? readPort(params) : await readFilePath(params, project);
      const path = kind === 'site' ? readSitePath(params) : filePathname(String(target));

      const { project_id } = project;
      const { share, name } = shares.create({ project_id, kind, target, path, scope, days });
      // The URL is put together from the name that `create` returned, and can't be rebuilt from
      // the stored row later.
      return { ...shownShare(share), share_url: (await gateway.originOf(name)) + path };
    },

    'preview.ListShares'(params, context): ListSharesResponse {
      const status = readText(params, 'status');
      const found = shares.of(projectOf(params, context).project_id);
      // The filter sees the status after expiry was worked out, so `expired` also finds rows that
      // are still stored as active.
      const items = found.filter((share) => !status || share.status === status);
      return { items: items.map(shownShare) };
    },

    'preview.RevokeShare'(params, context): Share {
      const share = shares.get(requireText(params, 'share_id'));
      // An unknown id and somebody else's share get the same answer, so the caller doesn't learn
      // that the share exists.
      if (!share || !ownsShare(share, context)) throw new ServiceError('NOT_FOUND');
      return shownShare(shares.revoke(share));
    },
  } satisfies OperationHandlers;
}

function portOf({ port, process, sessionId }: SiteServer): PreviewPort {
  return { port, protocol: 'http', process, session_id: sessionId };
}

/**
 * A share knows only its project, so the workspace is looked up through it; for a project that is
 * gone, `owns` is asked about `undefined`.
 */
function ownsShare({ project_id }: StoredShare, context: CallContext): boolean {
  return owns(context, context.state.projects.get(project_id)?.workspace_id);
}

function readPort(params: Params): number {
  // A missing port becomes 0 and is refused like any other outside 1 to 65535.
  const port = readInteger(params, 'port') ?? 0;
  if (port < 1 || port > 65_535) throw invalid('port');
  return port;
}

/** Path, query and fragment on the site; never another host. */
function readSitePath(params: Params): string {
  // Leading slashes, backslashes and spaces give way to one slash, so `//other.example/a` becomes
  // `/other.example/a`, a path and not a host. Resolving can bring a double slash back, as `.//x`
  // becomes `//x`, which is why the pathname is trimmed once more before it is returned.
  const path = readText(params, 'path') ?? '';
  const { pathname, search, hash } = new URL(
    `/${path.replace(/^[/\\\s]+/, '')}`,
    'http://localhost',
  );
  return pathname.replace(/^\/+/, '/') + search + hash;
}

async function readFilePath(params: Params, { localDir }: Project): Promise<string> {
  // The file is read only to learn whether it can be shown; the path goes back as it was given.
  const path = requireText(params, 'path');
  if (!(await readShownFile(localDir, path))) throw new ServiceError('NOT_FOUND');
  return path;
}

/**
 * Callers cast the result to a union, which holds only while the choices they pass belong to that
 * type.
 */
function readChoice(params: Params, name: string, choices: readonly string[]): string {
  const value = requireText(params, name);
  if (!choices.includes(value)) throw invalid(name);
  return value;
}
