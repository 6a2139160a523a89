/*
 * Builds the short text that tells where a project's files are. For a local project the caller's
 * folder label wins; then come the named sources of any project, and only then a text made from
 * the local origin. A project that isn't local and has no named source gets an empty string.
 */
import { BRAND } from '@qd/brand/brand.ts';
import type { Project } from '@qd/contracts/project.ts';
import { translate } from '#kit/text/language.ts';
import { secretsTexts as texts } from './secretsTexts.ts';

/**
 * Where a project's files come from, in one line; empty when there is nothing to say.
 * `folderLabel` names its folder on this computer.
 */
export function projectSourceLabel(project: Project, folderLabel?: string): string {
  const { name = '', sources = [], local_origin: origin } = project;
  const isLocal = project.run_location === 'local' || Boolean(origin);
  if (isLocal && folderLabel) return `…/${folderLabel}`;

  const names = sources.flatMap(({ repo_full_name, path }) => repo_full_name || path || []);
  if (names.length > 0) return names.join(', ');
  if (!isLocal) return '';

  const folder = translate(texts.localFolder);
  if (origin === 'new') return `~/${BRAND.name}/${name}`;
  if (origin === 'github') {
    const repoName = repoNameFromUrl(project.local_source_url);
    return repoName ? `~/${BRAND.name}/${repoName}` : folder;
  }
  return [folder, project.local_display_name].filter(Boolean).join(' · ');
}

function repoNameFromUrl(url = ''): string {
  const path = url.replace(/[?#].*$/s, '').replace(/\/+$/, '');
  return path.slice(path.lastIndexOf('/') + 1).replace(/\.git$/i, '');
}
