import type { SpawnNote } from '@qd/core/domain/subagents/spawn.ts';
import { expect, it } from 'vitest';
import { spawnNoteText } from './spawnNoteText.ts';

it.each<{ note: SpawnNote; zh: string; en: string }>([
  { note: { summary: '好' }, zh: '子会话已回传结果', en: 'A sub-session reported back' },
  {
    note: { status: 'done', title: 'Port it' },
    zh: '「Port it」已完成，结论已回传',
    en: '“Port it” finished and reported back',
  },
  {
    note: { status: 'done', title: 'Port it', summary: 'All green' },
    zh: '「Port it」已完成：All green，结论已回传',
    en: '“Port it” finished: All green, reported back',
  },
  { note: { status: 'failed' }, zh: '「子会话」运行失败', en: '“Sub-session” failed' },
  {
    note: { status: 'waiting', title: 'Port it', summary: 'Which {title}?' },
    zh: '「Port it」在等你处理：Which {title}?',
    en: '“Port it” needs you: Which {title}?',
  },
])('$note reads "$en"', ({ note, zh, en }) => {
  expect([spawnNoteText(note, 'zh'), spawnNoteText(note, 'en')]).toEqual([zh, en]);
});
