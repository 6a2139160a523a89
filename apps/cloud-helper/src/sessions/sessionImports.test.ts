/*
 * Runs the helper program against a home folder made for each test and asks it for sessions as a
 * host would. `startWithSessions` writes what Claude Code and Codex leave behind, one JSON object
 * a line with secrets strewn in, and only then starts the program. The tests list these sessions,
 * copy or pack them, ask for places that must not be found and have the project folders scanned.
 * They look at the answers and at the bytes on disk, so the inner functions can change freely
 * beneath them.
 */
import { createHash } from 'node:crypto';
import { mkdir, readFile, symlink, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { expect, it } from 'vitest';
import { startFakeService } from '../testing/fakeService.ts';
import { makeHome, startProgram } from '../testing/startProgram.ts';

// Put together here, so that no scanner takes the examples for real secrets.
const apiKey = `sk-${'aB3'.repeat(8)}`;
/**
 * Comes to three lines: the BEGIN line, `MIIE` and the END line. The copy must show a single `***`
 * for all three, so the key has to be found across line breaks.
 */
const privateKey = ['BEGIN', 'END'].map((end) => `-----${end} PRIVATE KEY-----`).join('\nMIIE\n');

interface Copy {
  path: string;
  byte_size: number;
  sha256: string;
}

/**
 * Makes missing folders as well, and ends the last line with a line break like the others.
 */
async function writeLines(file: string, lines: readonly object[]): Promise<void> {
  await mkdir(path.dirname(file), { recursive: true });
  await writeFile(file, lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
}

/**
 * Shared by the lines of `claudeLine` and `codexLine`, so it can't put sessions in order. Where
 * order matters, a test sets the files' own times with `utimes`.
 */
const timestamp = '2026-03-01T10:00:00Z';

/**
 * `more` is spread last, so it can add a mark such as `isMeta` or replace a field, as the test of
 * the folders does with `cwd`.
 */
const claudeLine = (role: string, content: unknown, more: object = {}) => ({
  ...{ type: role, timestamp, cwd: '/srv/shop', message: { role, model: 'm-1', content } },
  ...more,
});

const codexLine = (payload: object, type = 'response_item') => ({ timestamp, type, payload });
const codexMessage = (role: string, text: string) =>
  codexLine({ type: 'message', role, content: [{ type: 'input_text', text }] });

/**
 * Each tool gets one session to show and one to count as internal. Claude Code also gets an empty
 * one and a link, which must turn up in neither number.
 */
async function startWithSessions() {
  const { home } = await makeHome();
  const claude = path.join(home, '.claude/projects/-work-shop');
  await writeLines(path.join(claude, 'one.jsonl'), [
    { type: 'file-history-snapshot', snapshot: privateKey },
    claudeLine('user', 'Notes of the tool', { isMeta: true }),
    claudeLine('user', `Mend the totals with ${apiKey}`),
    claudeLine('assistant', [
      {
        type: 'tool_use',
        id: 't1',
        name: 'Bash',
        input: { command: 'cat .env', token: 'hunter2' },
      },
    ]),
    claudeLine(
      'user',
      [
        {
          ...{ type: 'tool_result', tool_use_id: 't1' },
          content: [
            {
              type: 'text',
              text: `DB_PASSWORD=hunter2\nSTRIPE_KEY=hunter2\n${privateKey}\nPORT=80`,
            },
            { type: 'image', source: { type: 'base64', data: 'hunter2' } },
          ],
        },
      ],
      { toolUseResult: { stdout: privateKey } },
    ),
    claudeLine('assistant', [{ type: 'text', text: 'The basic idea is fine.' }]),
  ]);
  // `isSidechain` makes this a task of the tool's own: it stays out of `sessions` and brings
  // `internal_count` to 1.
  await writeLines(path.join(claude, 'agent.jsonl'), [
    claudeLine('user', 'Look around', { isSidechain: true }),
  ]);
  // Nobody speaks in it, so `findSessions` drops it before the internal ones are counted.
  await writeLines(path.join(claude, 'empty.jsonl'), [{ type: 'summary', summary: 'Nothing' }]);
  // Leads to a real session, yet neither the list nor `prepare` may follow it.
  await symlink(path.join(claude, 'one.jsonl'), path.join(claude, 'link.jsonl'));

  const day = path.join(home, '.codex/sessions/2026/03/01');
  // The first message in the user's role is context from the tool, so the title must come from the
  // second. The arguments of the call are JSON inside a JSON string; the packed event must hold
  // them parsed, with `api_key` masked.
  await writeLines(path.join(day, 'rollout-1.jsonl'), [
    codexLine({ id: 'cx_1', cwd: '/srv/shop', timestamp }, 'session_meta'),
    codexLine({ model: 'm-2' }, 'turn_context'),
    codexMessage('user', '<environment_context>here</environment_context>'),
    codexMessage('user', 'List the orders'),
    codexLine({ type: 'reasoning', summary: [{ type: 'summary_text', text: 'Look first' }] }),
    codexLine({
      ...{ type: 'function_call', name: 'shell', call_id: 'c1' },
      arguments: JSON.stringify({ command: ['ls'], api_key: 'hunter2' }),
    }),
    codexLine({ type: 'function_call_output', call_id: 'c1', output: 'password: hunter2' }),
    codexMessage('assistant', 'There are two.'),
  ]);
  await writeLines(path.join(day, 'rollout-2.jsonl'), [
    codexLine({ id: 'cx_2', source: { subagent: 'review' } }, 'session_meta'),
    codexMessage('user', 'Review it'),
  ]);

  const program = await startProgram({ home });
  await program.signIn();
  // Has a copy made in the home folder and reads it back, so that size and hash are checked
  // against the real bytes and not just against each other. A refused request rejects before
  // anything is read.
  const stage = async (method: string, id: string) => {
    const copy = await program.request<Copy>(method, { id, out_dir: home });
    const bytes = await readFile(copy.path);
    expect(copy).toMatchObject({
      ...{ byte_size: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') },
    });
    return { ...copy, bytes };
  };
  return { program, stage };
}

// Each `cwd` is 25,005 characters long, so 200 entries would come to about 5 million, while the
// list stops at 3,670,016. Roughly 145 fit, which is why more than 100 but not all are expected.
it('lists the newest of more sessions than the host takes at once', async () => {
  const { home } = await makeHome();
  const cwd = `/srv/${'shop/'.repeat(5_000)}`;
  const places = Array.from({ length: 200 }, (_, index) => `2026/03/01/rollout-${index}.jsonl`);
  for (const [index, place] of places.entries()) {
    const file = path.join(home, '.codex/sessions', place);
    await writeLines(file, [codexLine({ cwd }, 'session_meta'), codexMessage('user', 'Hello')]);
    // The index serves as seconds since 1970: `rollout-199` is the newest and `rollout-0` the
    // oldest, whatever order they were written in.
    await utimes(file, index, index);
  }
  const program = await startProgram({ home });
  await program.signIn();

  const list = await program.request<{ sessions: { id: string }[] }>('session_import.list', {
    source: 'codex',
  });
  expect(JSON.stringify(list).length).toBeLessThan(4 * 1024 * 1024);
  const newest = places.toReversed().map((place) => `cx:${place}`);
  expect(list.sessions.length).toBeGreaterThan(100);
  // Compares with the start of the full order, so a gap or a swapped pair fails too, not only a
  // wrong number.
  expect(list.sessions.map(({ id }) => id)).toEqual(newest.slice(0, list.sessions.length));
});

// `toMatchObject` lets further fields pass, but an array must have the same length. A session too
// many, such as the link or the empty one, therefore fails here.
it('lists what the user has said to other tools, without secrets and without their own tasks', async () => {
  const { program } = await startWithSessions();
  expect(await program.request('session_import.list')).toMatchObject({
    sessions: [
      {
        ...{ id: '-work-shop/one.jsonl', source: 'claude_code', project_dir: '-work-shop' },
        ...{ original_session_id: 'one', cwd: '/srv/shop', too_large: false, model: 'm-1' },
        title: 'Mend the totals with sk-***',
      },
    ],
    internal_count: 1,
  });
  expect(await program.request('session_import.list', { source: 'codex' })).toMatchObject({
    sessions: [
      {
        ...{ id: 'cx:2026/03/01/rollout-1.jsonl', source: 'codex', project_dir: '2026/03/01' },
        ...{ original_session_id: 'cx_1', cwd: '/srv/shop', title: 'List the orders' },
      },
    ],
    internal_count: 1,
  });
});

it('copies a session of Claude Code without the secrets in it, whoever wrote them', async () => {
  const { stage } = await startWithSessions();
  const copy = await stage('session_import.prepare', '-work-shop/one.jsonl');
  // The copy below shows five masks for three hits, so `redact_hits` is not a count of the `***`
  // in it.
  expect(copy).toMatchObject({ original_session_id: 'one', redact_hits: 3 });
  const lines = String(copy.bytes).trim().split('\n');
  // Four of the six lines remain: the snapshot and the `isMeta` line are gone, and so is the image
  // within the tool's answer. `PORT=80` and "basic idea" must come through unchanged, which guards
  // against masking too much.
  expect(lines.map((line) => JSON.parse(line).message.content)).toEqual([
    'Mend the totals with sk-***',
    [{ type: 'tool_use', id: 't1', name: 'Bash', input: { command: 'cat .env', token: '***' } }],
    [
      {
        ...{ type: 'tool_result', tool_use_id: 't1' },
        content: [{ type: 'text', text: 'DB_PASSWORD=***\nSTRIPE_KEY=***\n***\nPORT=80' }],
      },
    ],
    [{ type: 'text', text: 'The basic idea is fine.' }],
  ]);
});

it('packs a session of Codex as a chat, without the secrets in it', async () => {
  const { stage } = await startWithSessions();
  const copy = await stage('session_import.pack', 'cx:2026/03/01/rollout-1.jsonl');
  expect(copy).toMatchObject({ format: 'cshare', original_session_id: 'cx_1', redact_hits: 2 });
  const files = unzipSync(copy.bytes);
  expect(JSON.parse(strFromU8(files['manifest.json']!))).toMatchObject({
    ...{ version: 1, source: 'codex', session_id: 'cx_1', title: 'List the orders' },
    ...{ model: 'm-2', counts: { messages: 2 } },
  });
  const events = strFromU8(files['events.jsonl']!).trim().split('\n');
  // The user's message stands before `turn_started` because it is what opens the turn. The context
  // message leaves no event and is missing from the count of 2 in the manifest.
  expect(events.map((event) => JSON.parse(event).payload)).toMatchObject([
    { role: 'user', text: 'List the orders' },
    { status: 'turn_started' },
    { text: 'Look first' },
    { tool: 'shell', phase: 'started', input: { command: ['ls'], api_key: '***' } },
    { tool: 'shell', phase: 'finished', output: 'password: ***' },
    { role: 'assistant', text: 'There are two.' },
    { status: 'turn_completed' },
  ]);
});

it('reads nothing but sessions', async () => {
  const { stage } = await startWithSessions();
  // Four ways to miss: a climb out of the folder, a link, the id of another tool's session, and a
  // climb in the middle of a place that otherwise looks right.
  const strays = [
    ['session_import.prepare', '../projects/one.jsonl'],
    ['session_import.prepare', '-work-shop/link.jsonl'],
    ['session_import.prepare', 'cx:2026/03/01/rollout-1.jsonl'],
    ['session_import.pack', 'cx:2026/03/01/../rollout-1.jsonl'],
  ] as const;
  for (const [method, id] of strays) {
    await expect(stage(method, id), id).rejects.toMatchObject({ code: 'NOT_FOUND' });
  }
});

it('finds the folders in which the user has worked with agents', async () => {
  const service = await startFakeService();
  const { home, project } = await makeHome();
  const other = path.join(home, 'tea');
  await mkdir(other);
  await symlink(project, path.join(home, 'link'));
  // Only `other` and `project` may be reported. The missing folder, the home folder and the root
  // are left out, and the link counts as the project it leads to, not as a third one.
  const folders = [other, path.join(home, 'gone'), home, '/', project, path.join(home, 'link')];
  for (const [index, cwd] of folders.entries()) {
    const file = path.join(home, `.claude/projects/-work/${index}.jsonl`);
    await writeLines(file, [claudeLine('user', 'Hi', { cwd })]);
    await utimes(file, index, index);
  }
  const file = path.join(home, '.codex/sessions/2026/03/01/rollout-1.jsonl');
  await writeLines(file, [
    codexLine({ id: 'cx_1', cwd: project }, 'session_meta'),
    codexMessage('user', 'Hi'),
  ]);

  const program = await startProgram({ home, url: service.url });
  await program.signIn();
  await program.request('local_exec.set_workdir', { project_id: 'p_1', path: project });
  await program.request('devices.register');
  // Waiting for `hello` also makes sure that the socket is there: `send` silently drops a frame
  // when no machine is connected.
  expect((await service.frame('hello')).data.capabilities).toContain('project_scan');
  service.send({ type: 'scan_projects', data: { scan_id: 'scan_1' } });
  expect((await service.frame('projects_found')).data).toEqual({
    scan_id: 'scan_1',
    projects: [
      { name: 'site', path: project, harnesses: ['codex', 'claude_code'], project_id: 'p_1' },
      { name: 'tea', path: other, harnesses: ['claude_code'] },
    ],
  });
});
