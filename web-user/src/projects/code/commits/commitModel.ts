import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { CommitDetail, CommitFileChange, ProjectCommit } from '@qd/contracts/commit.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { daysBetween } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';

/** Short enough to stand behind a name. */
const HARNESS_SHORT_NAMES = { claude_code: 'Claude', codex: 'Codex' };

/** Who made a commit, and with which agent. `fallback` names an author without a name. */
export function commitAuthorLabel(
  { author_name, agent }: Pick<ProjectCommit, 'author_name' | 'agent'>,
  fallback: string,
): string {
  const name = author_name || fallback;
  return agent ? `${name}, ${lookUp(HARNESS_SHORT_NAMES, agent.harness) ?? 'Agent'}` : name;
}

/** As much of a commit's name as people read. */
export function shortSha(sha: string): string {
  return sha.slice(0, 7);
}

/** The heading under which a history by days puts the time. */
function commitDayLabel(iso: string, nowMs = serviceNow()): TextPair {
  const timeMs = parseTimeMs(iso) ?? nowMs;
  const days = daysBetween(timeMs, nowMs);
  if (days <= 0) return texts.today;
  if (days === 1) return commonWords.yesterday;
  const dateIn = (locale: string) =>
    new Date(timeMs).toLocaleDateString(locale, { month: 'long', day: 'numeric' });
  return { zh: dateIn('zh-CN'), en: dateIn('en-US') };
}

export interface CommitDay {
  label: TextPair;
  commits: ProjectCommit[];
}

/** Groups commits by day, in their order. What a later page repeats counts once. */
export function commitsByDay(commits: readonly ProjectCommit[], nowMs = serviceNow()): CommitDay[] {
  const days: CommitDay[] = [];
  const known = new Set<string>();
  for (const commit of commits) {
    if (known.has(commit.sha)) continue;
    known.add(commit.sha);

    const label = commitDayLabel(commit.authored_at, nowMs);
    const last = days.at(-1);
    if (last?.label.en === label.en) last.commits.push(commit);
    else days.push({ label, commits: [commit] });
  }
  return days;
}

/** How many of a commit's files are listed. */
const COMMIT_FILES_SHOWN = 12;

export function splitCommitFiles({ files, more_files = 0 }: CommitDetail): {
  shown: CommitFileChange[];
  more: number;
} {
  const shown = files.slice(0, COMMIT_FILES_SHOWN);
  return { shown, more: files.length - shown.length + more_files };
}
