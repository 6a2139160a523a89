/*
 * Checks groupOverrides with a table of cases, each giving part of a filter and the lines expected
 * from one small set of projects and chats. show fills in the rest of the filter and writes each
 * group as a line, so order, mode and visible chats are compared in one go.
 */
import { expect, it } from 'vitest';
import { groupOverrides, ownModesOf, type OverrideFilter } from './overrideGroups.ts';

const projects = [
  { project_id: 'shop', name: 'Tea shop' },
  { project_id: 'trails', name: 'Trail notes' },
  { project_id: 'empty', name: 'Price list' },
];
/**
 * The chat 'lost' names a project that isn't in the list, so it lands in the group without one.
 */
const chats = [
  { id: 'search', title: 'Faster search', projectId: 'shop' },
  { id: 'cart', title: 'Mend the cart', projectId: 'shop' },
  { id: 'map', title: 'A map for each trail', projectId: 'trails' },
  { id: 'lost', title: 'Sort the photos', projectId: 'gone' },
];
/**
 * With onlyOwn, 'shop' stays because of its cart, 'trails' because of its own mode, and 'empty'
 * drops out.
 */
const ownModes = ownModesOf([
  { scope: 'session', scope_id: 'cart', mode: 'manual', effective_mode: 'manual' },
  { scope: 'project', scope_id: 'trails', mode: 'manual', effective_mode: 'manual' },
]);

function show(filter: Partial<OverrideFilter>): string[] {
  const groups = groupOverrides(
    { projects, chats, ownModes, customDefault: 'auto' },
    {
      ...{ query: '', onlyOwn: false, folds: new Map() },
      ...filter,
    },
  );
  return groups.map(({ project, isOpen, chats: shown, effectiveMode }) => {
    // Only open groups list their chats: 'shop auto' is closed, 'shop auto: search' is open.
    const rows = isOpen ? `: ${shown.map(({ id }) => id).join(', ')}` : '';
    return `${project?.id ?? '(none)'} ${effectiveMode}${rows}`;
  });
}

it.each<[string, Partial<OverrideFilter>, string[]]>([
  ['all projects closed', {}, ['shop auto', 'trails manual', 'empty auto', '(none) auto: lost']],
  [
    'what the user opened',
    { folds: new Map([['shop', true]]), query: 'tea' },
    ['shop auto: search, cart'],
  ],
  ['a project opened for the chat that matches', { query: ' FASTER ' }, ['shop auto: search']],
  [
    'projects and chats with a mode of their own',
    { onlyOwn: true },
    ['shop auto: cart', 'trails manual'],
  ],
  ['no other chat when both are wanted', { onlyOwn: true, query: 'search' }, []],
  ['chats whose project isn’t known', { query: 'photos' }, ['(none) auto: lost']],
])('shows %s', (_why, filter, expected) => expect(show(filter)).toEqual(expected));
