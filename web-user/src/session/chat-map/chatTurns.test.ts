import type { TimelineItem } from '@qd/core/domain/fold/timelineItem.ts';
import { expect, it } from 'vitest';
import { chatMapTurns, replyPlainText, turnAsk, turnReply } from './chatTurns.ts';

const at = '2026-01-05T10:00:00Z';
let count = 0;
const key = () => `k${(count += 1)}`;
const user = (text: string, seq?: number): TimelineItem => ({
  kind: 'user',
  key: key(),
  text,
  seq,
});
const answer = (text: string, parent?: string): TimelineItem => ({
  kind: 'assistant',
  key: key(),
  text,
  parent,
});
const tool = (name: string): TimelineItem => {
  const call = { tool_call_id: key(), tool: name, input: { file_path: `${count}.ts` } };
  return { kind: 'tool', key: key(), tool: call, seq: 1, at, endAt: at };
};
const asks = (resolved: boolean): TimelineItem => ({
  kind: 'approval',
  key: key(),
  approval: { approval_id: key(), kind: 'permission' },
  resolved,
});

it('tells of each turn what was asked, how it stands, and what came of it', () => {
  const items = [
    answer('Before any message'),
    user('  Fix\n the   form ', 2),
    answer('I’ll look at it.'),
    answer('**Fixed** it', ''),
    answer('of a subagent', 'task-1'),
    user('And the tests', 9),
    tool('Read'),
    tool('Read'),
    user('Deploy', 12),
    asks(true),
    asks(false),
    user('Still on its way'),
  ];
  const shown = (isRunning: boolean) =>
    chatMapTurns(items, isRunning).map((turn) =>
      [turn.n, turn.seq, turn.state, turnAsk(turn, 'en'), turnReply(turn, 'en')].join(' | '),
    );
  expect(shown(true)).toEqual([
    '1 | 2 | done | Fix the form | Fixed it',
    '2 | 9 | done | And the tests | Read 2 files',
    '3 | 12 | wait | Deploy | Waiting for your approval.',
    '4 |  | run | Still on its way | Working…',
  ]);
  expect(shown(false).at(-1)).toBe('4 |  | done | Still on its way | ');
});

it.each([
  ['# Done\n\n> See [the notes](a.md) and ![x](y.png)', 'Done See the notes and x'],
  [
    'Use `npm test`:\n```sh\nnpm test\n```\nthen *wait* for __it__',
    'Use npm test: then wait for it',
  ],
  ['| Case | Time |\n|---|:-:|\n| one | 2 s |', 'Case Time one 2 s'],
  ['snake_case_name and 2*3*4 stay', 'snake_case_name and 2*3*4 stay'],
  ['Cut off\n```js\nlet a', 'Cut off'],
])('reads %j as plain words', (markdown, words) => {
  expect(replyPlainText(markdown)).toBe(words);
});
