/*
 * Fills one service with the sample data and checks it through its state, through git and by
 * running the projects' own code. Seeding happens once, in a temporary folder, and the tests share
 * the state and the files. Two of them change what they share: one lets a waiting session commit
 * to its project, and the last puts links into a project's folder. The check for a clean git
 * status therefore comes before both.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { createState } from '../state.ts';
import { ensureWorkspace, SAMPLE_USER } from '../people.ts';
import { createAgentBench, heard } from '../testing/agentBench.ts';
import { openApprovals } from './history.ts';
import { git } from './git.ts';
import { createProjectFiles, OutsideProjectError } from './projectFiles.ts';
import { seedState } from './seeds.ts';

const run = promisify(execFile);
const bench = createAgentBench();
const { state } = bench;
let folder = '';

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'seeds-'));
  await seedState(state, { workspace: ensureWorkspace(state, SAMPLE_USER), folder });
});
afterAll(() => rm(folder, { recursive: true }));

it('makes real projects: their code is committed and passes its own tests', async () => {
  for (const { localDir } of state.projects.values()) {
    // The count arrives as text, and `Number` ignores white space around it.
    expect(Number(await git(localDir, 'rev-list', '--count', 'HEAD'))).toBeGreaterThan(1);
    // Git prints nothing here only when no file is changed or untracked.
    expect(await git(localDir, 'status', '--porcelain')).toBe('');
  }
  await run('node', ['--test'], { cwd: path.join(folder, 'tea-shop') });
  const { stdout } = await run('node', ['src/cli.js', '6'], {
    cwd: path.join(folder, 'trail-notes'),
  });
  expect(stdout).toBe('Lake round: 3.0 h\n');
});

it('has a long session of 5,000 events, every one in its place', () => {
  const { events, session } = state.sessions.get('s_orders')!;
  // Numbers start at 1 and have no gaps, so the event at index 0 has seq 1 and the last one 5,000.
  expect(events.map(({ seq }) => seq)).toEqual(Array.from({ length: 5_000 }, (_, i) => i + 1));
  expect(session).toMatchObject({ last_seq: 5_000, updated_at: events.at(-1)?.created_at });
  expect(events.at(-1)?.payload).toMatchObject({ status: 'turn_completed' });
});

it('has a fork that goes on behind the last reply of the chat it comes from', () => {
  const { session, events } = state.sessions.get('s_caching_fork')!;
  const parent = state.sessions.get(session.parent_session_id!)!;
  // As seq starts at 1, `fork_last_seq` is also the count of copied events, and the slice ends
  // just behind the last of them.
  const copied = events.slice(0, session.fork_last_seq);
  // Compares type and text alone, so a copy may differ from its original in other fields.
  const outline = (event: PersistedEvent) => [
    event.type,
    (event.payload as { text?: string }).text,
  ];
  expect(copied.map(outline)).toEqual(parent.events.map(outline));
  // The event with seq n stands at index n - 1.
  expect(events[session.fork_point_seq! - 1]).toMatchObject({ payload: { role: 'assistant' } });
});

it('shows a task that waits for its computer, also after a restart', () => {
  // The clone keeps the restarted state from sharing objects with the one that the other tests
  // use.
  const restarted = createState({ now: state.now, snapshot: structuredClone(state.snapshot()) });
  createAgentBench({ state: restarted });
  expect(restarted.sessions.get('s_queued')?.session.state).toBe('queued');
});

it('lets the user answer the session that waits, which then really works in its project', async () => {
  const log = state.sessions.get('s_notes')!;
  const [approval] = openApprovals(log.events);
  // Listening starts before the approval is answered, so that the end of a quick turn isn't
  // missed.
  const finished = heard(log, () => log.session.state === 'idle');
  bench.call('session.AnswerApproval', { approval_id: approval!.approval_id, decision: 'allow' });
  await finished;

  const { localDir } = state.projects.get('p_tea_shop')!;
  // Git prints the short hash, an empty line and then the changed files. Splitting at runs of
  // newlines puts the hash first and leaves just the files in the rest.
  const [sha, ...files] = (await git(localDir, 'show', '--name-only', '--format=%h')).split(/\n+/);
  expect(files).toEqual(['NOTES.md']);
  const answer = log.events.findLast(({ type }) => type === 'message')?.payload as { text: string };
  expect(answer.text).toContain(`\`${sha}\``);
  expect(answer.text).toContain('`src/orders.js:4`');
});

// Only some users of Windows may make such links.
it.skipIf(process.platform === 'win32')('never touches files outside the project', async () => {
  const root = path.join(folder, 'trail-notes');
  await writeFile(path.join(folder, 'secret.txt'), 'secret');
  await symlink(path.join(folder, 'secret.txt'), path.join(root, 'link.txt'));
  await symlink(path.join(folder, 'missing.txt'), path.join(root, 'dangling.txt'));
  // A link to a folder: the path `up/secret.txt` looks as if it stayed inside, and leaves the
  // project halfway.
  await symlink(folder, path.join(root, 'up'));
  const files = createProjectFiles(root);
  // Covers a relative and an absolute way out, a link to a file, a link to nothing, through which
  // a write could create a file outside, and a linked folder.
  for (const file of ['../secret.txt', '/etc/hosts', 'link.txt', 'dangling.txt', 'up/secret.txt']) {
    await expect(files.read(file), file).rejects.toThrow(OutsideProjectError);
    await expect(
      files.write(file, () => ''),
      file,
    ).rejects.toThrow(OutsideProjectError);
  }
  expect(await files.search(['secret'])).toEqual([]);
});
