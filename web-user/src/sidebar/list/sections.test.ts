/*
 * Checks which heads, add lines and groups make up the sidebar list, and in what order. Each case
 * lays a few options over a shared default, and the sections that come back are turned into short
 * strings, so that one array comparison covers both content and order.
 */
import { expect, it } from 'vitest';
import { listSections, type SectionOptions } from './sections.ts';

/**
 * Loaded, with chats but none pinned, and with both kinds of projects allowed. A `groupOrder`
 * given by a case replaces this one whole.
 */
const usual: SectionOptions = {
  groupOrder: ['pinned', 'recent'],
  ...{ hasPinned: false, hasChats: true, isLoaded: true, canAdd: true, canLocal: true },
};

// In the second case only the local part is used, so the cloud head and its add line come out at
// `recent`, while `pinned` yields nothing because `hasPinned` is false.
it.each<{ what: string; options: Partial<SectionOptions>; shown: string[] }>([
  {
    what: 'a head before the first project of each part',
    options: { groupOrder: ['pinned', 'cloud:a', 'cloud:b', 'local:c', 'recent'], hasPinned: true },
    shown: ['pinned', '[cloud]', 'cloud:a', 'cloud:b', '[local]', 'local:c', 'recent'],
  },
  {
    what: 'the way to a first project just above the other chats',
    options: { groupOrder: ['pinned', 'local:c', 'recent'] },
    shown: ['[local]', 'local:c', '[cloud]', '+cloud', 'recent'],
  },
  {
    what: 'an empty account with what can be added to it',
    options: { hasChats: false },
    shown: ['[cloud]', '+cloud', '[local]', '+local'],
  },
  {
    what: 'no local projects where there can’t be any',
    options: { hasChats: false, canLocal: false },
    shown: ['[cloud]', '+cloud'],
  },
  {
    what: 'the head from which the list is arranged, even where no project can be added',
    options: { groupOrder: ['pinned', 'local:c', 'recent'], canAdd: false },
    shown: ['[local]', 'local:c', '[cloud]', 'recent'],
  },
  {
    what: 'nothing as empty before the first answer',
    options: { hasChats: false, isLoaded: false },
    shown: [],
  },
  {
    what: 'all chats below one head',
    options: { groupOrder: ['pinned', 'flat'], hasChats: false },
    shown: ['[flat]', 'flat'],
  },
])('shows $what', ({ options, shown }) => {
  const sections = listSections({ ...usual, ...options });
  expect(
    sections.map((section) => {
      // A group's own `part` isn't compared, only its id.
      if (section.kind === 'group') return section.id;
      return section.kind === 'head' ? `[${section.part}]` : `+${section.part}`;
    }),
  ).toEqual(shown);
});
