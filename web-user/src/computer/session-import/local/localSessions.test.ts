import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { beforeEach, describe, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import {
  commandTitle,
  emptyListKind,
  fillClaudeCwd,
  filterImportables,
  hiddenCount,
  importCategory,
  importTitle,
  type ImportFilter,
} from './localSessions.ts';
import { fakeLocalSession } from './fakeLocalSession.ts';
import { groupByFolder } from './sessionFolders.ts';

const at = (cwd: string, fields: Partial<LocalSession> = {}) =>
  fakeLocalSession({ cwd, ...fields });
const dir = (projectDir: string, fields: Partial<LocalSession> = {}) =>
  fakeLocalSession({ projectDir, ...fields });

beforeEach(() => void initI18n({ initial: 'en' }));

it.each([
  ['own', at('/u/a/harness/chats/ses_0ab12/repo')],
  ['own', at('/u/a/harness/projects/prj_1')],
  ['own', dir('-u-a-harness-projects-prj-77')],
  ['normal', at('/u/a/harness/chats/ses_0AB')],
  ['normal', dir('-u-a-harness-projects-prj-77', { source: 'codex' })],
  ['temp', at('/tmp')],
  ['temp', at('/private/var/folders/x/T/y')],
  ['normal', at('/tmpfiles/x')],
  ['normal', at('/u/tmp/x')],
])('is %s: %j', (category, session) => {
  expect(importCategory(session)).toBe(category);
});

it('gives sessions without a folder the one that is usual in their project', () => {
  const sessions = [
    ...[dir('p'), dir('p', { cwd: '/p/b' }), dir('p', { cwd: '/p/a' }), dir('p', { cwd: '/p/a' })],
    ...[dir('q'), dir('p', { source: 'codex' })],
  ];
  const folders = fillClaudeCwd(sessions).map(({ cwd }) => cwd);
  expect(folders).toEqual(['/p/a', '/p/b', '/p/a', '/p/a', undefined, undefined]);
});

it('names folders as briefly as they can be told apart', () => {
  const sessions = [
    ...['/u/a/app', '/u/b/app', '/v/app', '/u/c/site', '/u/x/tool'].map((cwd) => at(cwd)),
    ...[dir('-u-x-tool2'), dir('2026/01', { source: 'codex' })],
    ...[at('/h/harness/chats/ses_1'), at('/u/a/app')],
  ];
  expect(groupByFolder(sessions).map(({ label, items }) => [label, items.length])).toEqual([
    ...[
      ['a/app', 2],
      ['b/app', 1],
      ['v/app', 1],
      ['site', 1],
      ['tool', 1],
    ],
    ...[
      ['tool2', 1],
      ['Codex 2026/01', 1],
      ['Sessions run in Tolvenar', 1],
    ],
  ]);
});

describe('titles', () => {
  it.each([
    ['Fix <b> tags', 'Fix <b> tags'],
    ['<command-name>review</command-name><command-args>pr 12</command-args>', '/review pr 12'],
    ['<command-name>/clear</command-name>\n<command-args></command-args>', '/clear'],
    ['<command-message>init is running…</command-message>', '/init'],
    ['See <command-output>this</command-output>  one <command-ou…', 'See this one'],
  ])('reads %j', (title, shown) => {
    expect(commandTitle(title)).toBe(shown);
  });

  it('are made up where there is none', () => {
    const session = fakeLocalSession({ originalSessionId: '0123456789abcdef', title: '' });
    expect(importTitle(session)).toBe('Untitled session 01234567');
  });
});

it('lists what the filter lets through, and says why there is nothing', () => {
  const sessions = [
    at('/u/tea', { id: 'a', title: 'Labels' }),
    at('/tmp/x', { id: 'b', title: 'Try' }),
    at('/u/tea', { id: 'c', title: 'Prices', source: 'codex' }),
  ];
  const all: ImportFilter = { source: 'all', query: '', show: new Set(), hide: new Set() };
  const idsFor = (filter: Partial<ImportFilter>) =>
    filterImportables(sessions, { ...all, ...filter }).map(({ id }) => id);
  expect(idsFor({})).toEqual(['a', 'c']);
  expect(idsFor({ show: new Set(['temp']), hide: new Set(['a']) })).toEqual(['b', 'c']);
  expect(idsFor({ query: ' S /U/TEA' })).toEqual(['a', 'c']);
  expect(idsFor({ query: 'tea', source: 'codex' })).toEqual(['c']);
  expect(hiddenCount(sessions, { show: new Set(), hide: new Set(['a', 'b']) })).toBe(2);

  const kindFor = (filter: Partial<ImportFilter>) => emptyListKind(sessions, { ...all, ...filter });
  const hide = new Set(['a', 'b', 'c']);
  expect([kindFor({}), kindFor({ hide }), kindFor({ hide, query: 'x' })]).toEqual([
    ...['allHidden', 'allImported', 'noMatch'],
  ]);
});
