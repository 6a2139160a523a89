/*
 * Turns the parts of a GitHub or gist address into the label, kind and tooltip text of a chip.
 * `githubRef` goes by how many parts there are: none is the site, one a user, two a repository,
 * and from the third on `placeOf` decides. Where that finds no place it knows, the chip falls back
 * to the repository. The project's own repository only affects how much of a name stands before
 * the label.
 */
import type { Language, TextPair } from '@qd/core/text.ts';
import { middleEllipsis } from '../../text/width.ts';
import { linkRef, type LinkRef, type SiteAddress } from './linkRef.ts';

/** First parts of a path that are pages of the site, never a user. */
const RESERVED = new Set(
  [
    'settings orgs apps marketplace features pricing login join explore topics collections',
    'sponsors notifications new search about enterprise security site customer-stories readme',
    'trending codespaces pulls issues',
  ].flatMap((names) => names.split(' ')),
);
const NUMBER = /^\d+$/;
/**
 * Tells a commit from a branch: `commits/main` doesn't match and ends up as a link to the
 * repository.
 */
const COMMIT = /^[0-9a-f]{7,40}$/i;
const LINES = /^#L(\d+)(?:-L(\d+))?$/;

const texts = {
  discussion: { zh: '讨论', en: 'Discussion' },
  run: { zh: 'CI 运行', en: 'CI run' },
  pulls: { zh: 'PR 列表', en: 'Pull requests' },
  issues: { zh: 'Issue 列表', en: 'Issues' },
} satisfies Record<string, TextPair>;

/** A place inside a repository. */
interface Place {
  kind: string;
  text: string;
  /** For the tooltip, where it says more than the text. */
  detail?: string;
  /** Files and branches go by their own name. All else also names the repository, if it's another. */
  ownName?: boolean;
}

export function githubRef({ segments, hash, lang, repo }: SiteAddress): LinkRef {
  const site = 'github';
  const [owner, name, section, ...rest] = segments;
  if (owner === undefined) return linkRef({ site, kind: 'site', label: 'GitHub' });
  if (RESERVED.has(owner.toLowerCase())) {
    return linkRef({ site, kind: 'page', label: 'GitHub', soft: true });
  }
  if (name === undefined) return linkRef({ site, kind: 'user', label: `@${owner}` });

  const fullName = `${owner}/${name}`;
  if (section === undefined) return linkRef({ site, kind: 'repo', label: fullName });
  const place = placeOf(section, rest, hash, lang);
  // `/ann/boat/wiki` ends here. The label says less than the address does, and `soft` lets a link
  // keep its author's words beside it.
  if (!place) return linkRef({ site, kind: 'repo', label: fullName, soft: true });

  const { kind, text, detail = text, ownName = false } = place;
  // A pull request elsewhere reads `bob/boat PR #12`, while a file there is just `a.ts`. The
  // tooltip names the repository in both cases.
  const label = ownName ? text : repositoryPrefix(owner, name, repo) + text;
  return linkRef({ site, kind, label, full: `${fullName} · ${detail}`, soft: ownName });
}

export function gistRef({ segments: [owner] }: SiteAddress): LinkRef {
  const label = owner === undefined ? 'Gist' : `Gist · @${owner}`;
  return linkRef({ site: 'github', kind: 'gist', label, full: 'Gist', soft: true });
}

function placeOf(section: string, rest: string[], hash: string, lang: Language): Place | undefined {
  // For `blob/main/src/a.ts`, `first` is `main`, `path` is `src/a.ts` and `last` is `a.ts`. All of
  // them are empty when nothing follows the section.
  const [first = ''] = rest;
  const path = rest.slice(1).join('/');
  const last = rest.at(-1) ?? '';

  switch (section) {
    case 'pull':
      // Further parts are ignored, so `pull/12/files` is still `PR #12`.
      return NUMBER.test(first) ? { kind: 'pr', text: `PR #${first}` } : undefined;
    case 'issues':
      if (NUMBER.test(first)) return { kind: 'issue', text: `Issue #${first}` };
      return first ? undefined : { kind: 'issues', text: texts.issues[lang], detail: 'Issues' };
    case 'pulls':
      if (first) return undefined;
      return { kind: 'pulls', text: texts.pulls[lang], detail: 'Pull requests' };
    case 'discussions':
      if (!NUMBER.test(first)) return undefined;
      return { kind: 'discussion', text: `${texts.discussion[lang]} #${first}` };
    case 'commit':
    case 'commits':
      return COMMIT.test(first)
        ? { kind: 'commit', text: `commit ${first.slice(0, 7)}` }
        : undefined;
    case 'releases':
      // Only `releases/tag/v1.2` names a release; others, such as `releases/latest`, get the
      // general label.
      return { kind: 'release', text: first === 'tag' && path ? `Release ${path}` : 'Releases' };
    case 'compare':
      // Joined again, because names of branches may contain slashes.
      return first ? { kind: 'compare', text: rest.join('/') } : undefined;
    case 'actions':
      if (first !== 'runs' || !path) return undefined;
      // A `path` that isn't empty guarantees that `rest[1]`, the run's number, is there. What
      // follows it is left out.
      return { kind: 'run', text: texts.run[lang], detail: `${texts.run[lang]} ${rest[1]}` };
    case 'blob': {
      if (!path) return undefined;
      const lines = linesOf(hash);
      // The lines are added after shortening, so a long file name can't swallow them.
      const text = middleEllipsis(last) + lines;
      return { kind: 'file', text, detail: path + lines, ownName: true };
    }
    case 'tree':
      if (!first) return undefined;
      return path
        ? { kind: 'dir', text: `${last}/`, detail: `${path}/`, ownName: true }
        : { kind: 'branch', text: first, ownName: true };
    default:
      return undefined;
  }
}

function linesOf(hash: string): string {
  // `#L3-L9` becomes `:3–9` and `#L3` becomes `:3`. Any other hash adds nothing.
  const [, from, to] = LINES.exec(hash) ?? [];
  if (from === undefined) return '';
  return to === undefined ? `:${from}` : `:${from}–${to}`;
}

/** Names as little of a repository as tells it from the project's own. */
function repositoryPrefix(owner: string, name: string, ownRepo: string): string {
  // With `ann/boat` as the own repository, `ANN/Boat` gets no prefix, `ann/sail` gets `sail ` and
  // `bob/boat` its full name. If the own one is unknown, nothing is put in front. The slash in the
  // comparison keeps `ann` from matching an owner called `anna`.
  const own = ownRepo.toLowerCase();
  if (own === '' || own === `${owner}/${name}`.toLowerCase()) return '';
  return own.startsWith(`${owner.toLowerCase()}/`) ? `${name} ` : `${owner}/${name} `;
}
