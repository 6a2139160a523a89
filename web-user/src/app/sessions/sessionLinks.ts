import { BRAND } from '@qd/brand/brand.ts';
import type { PlatformCaps } from '@qd/core/platform/platform.ts';

type PageAddress = Pick<Location, 'origin' | 'pathname'>;

/** The address of a session on this page. */
export function sessionUrl(sessionId: string, page: PageAddress = window.location): string {
  return `${page.origin}${page.pathname}#/sessions/${sessionId}`;
}

/** The link to a session that a user hands on. The desktop app's own pages open nowhere else. */
export function sessionLink(
  sessionId: string,
  { isClient }: Pick<PlatformCaps, 'isClient'>,
  page?: PageAddress,
): string {
  if (!isClient) return sessionUrl(sessionId, page);
  return `${BRAND.desktop.schemes[0]}://session/${sessionId}`;
}

/** A project's working directory on the cloud server. */
export function projectDataDir(project: { project_id: string; dir?: string }): string {
  const name = project.dir?.replace(/\/+$/, '').split('/').at(-1);
  return `/data/projects/${name || project.project_id}`;
}
