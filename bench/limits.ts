import type { Reference } from './reference.ts';

// What the app must keep to, as far as somebody would act on it. `bench/run.ts` measures it.

export interface Limit {
  what: string;
  /** The most that is allowed. */
  limit: number;
  /** With one of the references, milliseconds are measured, and the limit is a multiple of it. */
  unit: Reference | 'ms' | 'MB' | 'px' | '%' | '×' | '';
}

export const APP_LIMITS = {
  letter: { what: 'start of the app until a typed letter shows', limit: 3, unit: 'window' },
  upload: { what: 'host memory for a file of 500 MB on its way', limit: 30, unit: 'MB' },
} satisfies Record<string, Limit>;

export const PROGRAM_LIMITS = {
  memory: { what: 'memory', limit: 80, unit: 'MB' },
  messages: { what: 'messages a second to the page for 10,000 events', limit: 25, unit: '' },
} satisfies Record<string, Limit>;

export const SECRETS_LIMITS = {
  hide: { what: 'take them out of 1 MB of output', limit: 60, unit: 'ms' },
} satisfies Record<string, Limit>;

export const NEW_TASK_LIMITS = {
  letter: { what: 'work for a typed letter until it is painted, 95 %', limit: 1, unit: 'list' },
  bubble: { what: 'work for Enter until the message is painted', limit: 2, unit: 'list' },
} satisfies Record<string, Limit>;

export const COMPOSER_LIMITS = {
  pictures: {
    what: 'longest task while ten pictures of 12 megapixels are added',
    limit: 5,
    unit: 'list',
  },
} satisfies Record<string, Limit>;

export const UPLOAD_LIMITS = {
  send: { what: 'longest task while it is packed and sent', limit: 5, unit: 'list' },
  heap: { what: 'memory of the page meanwhile', limit: 200, unit: 'MB' },
} satisfies Record<string, Limit>;

export const FOLD_LIMITS = {
  event: { what: 'fold one more event, against a turn of 100', limit: 3, unit: '×' },
} satisfies Record<string, Limit>;

export const SIDEBAR_VIEW_LIMITS = {
  // The row, its mark and what these are made of.
  drawn: { what: 'components drawn for the news of one chat', limit: 20, unit: '' },
  search: { what: 'longest task while typing in the search', limit: 2, unit: 'list' },
} satisfies Record<string, Limit>;

export const FULL_ACCOUNT_LIMITS = {
  search: { what: 'key until the search for chats shows', limit: 6, unit: 'list' },
  move: { what: 'key until a chat stands in another project', limit: 6, unit: 'list' },
  archive: { what: 'click until it is archived', limit: 6, unit: 'list' },
} satisfies Record<string, Limit>;

export const MARKDOWN_LIMITS = {
  prose: { what: 'work for 32 characters of prose, 95 %', limit: 0.2, unit: 'list' },
  code: { what: 'the same in one open code block of 64 KB, 95 %', limit: 0.3, unit: 'list' },
  hostile: { what: 'longest work for marks that nothing closes', limit: 10, unit: 'list' },
} satisfies Record<string, Limit>;

export const TIMELINE_LIMITS = {
  open: { what: 'open for the first time', limit: 8, unit: 'list' },
  reopen: { what: 'open again', limit: 5, unit: 'list' },
  rowsInPage: { what: 'rows in the page', limit: 40, unit: '' },
  event: { what: 'work for one more event until it is painted, 95 %', limit: 1.6, unit: 'list' },
  wheelFrame: { what: 'longest frame while scrolling above an answer', limit: 2, unit: 'frame' },
  wheelEmpty: { what: 'frames with an empty strip', limit: 1, unit: '%' },
  delta: { what: 'work for a piece of an answer, 95 %', limit: 0.8, unit: 'list' },
  deltaGap: { what: 'distance from the end while it arrives', limit: 1, unit: 'px' },
  deltaRows: { what: 'stored rows drawn again meanwhile', limit: 0, unit: '' },
  stored: { what: 'lines move when the answer is stored', limit: 1, unit: 'px' },
  older: { what: 'lines move when older rows arrive', limit: 1, unit: 'px' },
  growing: { what: 'lines move when the last row grows', limit: 1, unit: 'px' },
  find: { what: 'longest frame while finding a letter', limit: 6, unit: 'frame' },
} satisfies Record<string, Limit>;

export const CHAT_PAGE_LIMITS = {
  letter: { what: 'work for a letter typed beside an answer, 95 %', limit: 1.6, unit: 'list' },
  longWord: { what: 'the same behind 30,000 letters without a blank', limit: 3, unit: 'list' },
  request: { what: 'request until it stands in the dock', limit: 10, unit: 'list' },
  reopen: { what: 'go back to a chat until its end shows', limit: 10, unit: 'list' },
} satisfies Record<string, Limit>;

export const CHANGES_LIMITS = {
  list: { what: 'first rows of the changes, with the answer', limit: 10, unit: 'list' },
  long: { what: 'open a patch of 50,000 lines', limit: 5, unit: 'list' },
  wide: { what: 'open a patch with a line of 1 MB', limit: 5, unit: 'list' },
  document: { what: 'open a document of 1 MB', limit: 5, unit: 'list' },
} satisfies Record<string, Limit>;

export const PANES_LIMITS = {
  frame: { what: 'longest frame while scrolling beside an answer', limit: 1.5, unit: 'frame' },
  // What they have said and done, which the user can scroll back to, takes half a megabyte.
  heap: { what: 'memory that 20 more turns of work leave behind', limit: 2, unit: 'MB' },
} satisfies Record<string, Limit>;

export const MEMORY_LIMITS = {
  heap: { what: 'memory that ten more sessions leave behind', limit: 1, unit: 'MB' },
  opened: { what: 'private memory above an empty page', limit: 60, unit: 'MB' },
  rested: { what: 'the same a minute later', limit: 28, unit: 'MB' },
} satisfies Record<string, Limit>;
