import type { Session } from '@qd/contracts/session.ts';
import { describe, expect, it } from 'vitest';
import {
  isSpawnTool,
  parseSpawnNote,
  sessionStatusChip,
  spawnSummaryLine,
  spawnToolView,
} from './spawn.ts';

const NOTE_ID = 'spawn-note:child:3';

describe('sessionStatusChip', () => {
  it.each<{ session: Pick<Session, 'state' | 'last_turn_outcome'>; tone: string | undefined }>([
    { session: { state: 'starting', last_turn_outcome: 'failed' }, tone: 'run' },
    { session: { state: 'waiting', last_turn_outcome: 'failed' }, tone: 'wait' },
    { session: { state: 'idle', last_turn_outcome: 'failed' }, tone: 'bad' },
    { session: { state: 'paused', last_turn_outcome: 'interrupted' }, tone: 'stop' },
    { session: { state: 'archived' }, tone: 'ok' },
    { session: { state: 'deleted' }, tone: undefined },
  ])('of $session is $tone', ({ session, tone }) => {
    expect(sessionStatusChip(session)?.tone).toBe(tone);
  });
});

it.each([
  ['session_spawn', true],
  ['qd_sessions__session_spawn', true],
  ['mcp__qd_sessions__session_spawn', true],
  ['my_session_spawn', false],
  ['Bash', false],
])('isSpawnTool knows that %s starts a sub-session: %s', (tool, expected) => {
  expect(isSpawnTool({ tool })).toBe(expected);
});

describe('spawnToolView', () => {
  it('takes the title that the service gave, from a record or JSON text', () => {
    const call = { tool_call_id: 't1', input: '{"title":"asked"}' };
    const output = { session_id: ' s2 ', title: 'given' };

    expect(spawnToolView({ ...call, output: JSON.stringify(output) })).toEqual(
      spawnToolView({ ...call, output }),
    );
    expect(spawnToolView({ ...call, output })).toEqual({
      key: 't1',
      sessionId: 's2',
      title: 'given',
    });
    expect(spawnToolView(call).title).toBe('asked');
  });

  it('falls back to the start of the prompt, then to a general name', () => {
    const prompt = ` ${'p'.repeat(39)}😀`;
    expect(spawnToolView({ tool_call_id: 't1', input: { prompt } }).title).toBe('p'.repeat(39));

    const untitled = spawnToolView({ tool_call_id: 't1', input: { prompt: ' ' }, output: '{no' });
    expect(untitled).toMatchObject({ titleMsg: { en: 'Sub-session' } });
    expect(untitled.title).toBe(untitled.titleMsg?.zh);
  });
});

describe('parseSpawnNote', () => {
  it('reads title, status and the first sentence of the last reply', () => {
    const text =
      '\n〔子会话「Fix 「it」 now」本轮已完成〕最后回复：## Done: two tests.\nMore…（已截断，可用 qd_sessions read 看全文）\n（session_id:child）\n';
    expect(parseSpawnNote(text, NOTE_ID)).toEqual({
      title: 'Fix 「it」 now',
      status: 'done',
      summary: 'Done: two tests',
    });
  });

  it.each([
    { why: 'no status of a mere change', text: '〔子会话「t」状态有变化〕', note: { title: 't' } },
    {
      why: 'no title that only repeats the id',
      text: '〔子会话「child」本轮已停止〕',
      note: { status: 'stopped' },
    },
    {
      why: 'no summary of another body',
      text: '〔子会话「t」本轮运行失败〕说明：x',
      note: { title: 't', status: 'failed' },
    },
    { why: 'nothing of another text', text: 'See 〔子会话「t」本轮已完成〕', note: {} },
  ])('takes $why', ({ text, note }) => {
    expect(parseSpawnNote(text, NOTE_ID)).toEqual(note);
  });
});

describe('spawnSummaryLine', () => {
  it.each([
    { reply: '\n1) **Fixed** `a.ts`. Then b.\nmore', summary: 'Fixed a.ts. Then b' },
    { reply: '---\n> 修好了。还有', summary: '修好了' },
    { reply: 'Really? Yes', summary: 'Really' },
    { reply: `${'a'.repeat(50)}! b`, summary: `${'a'.repeat(40)}…` },
    { reply: '***', summary: undefined },
    { reply: '- ___\n\n=====', summary: undefined },
    { reply: '** **', summary: undefined },
  ])('of $reply is $summary', ({ reply, summary }) => {
    expect(spawnSummaryLine(reply)).toBe(summary);
  });
});
