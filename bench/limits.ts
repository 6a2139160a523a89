// What the app must keep to on an ordinary computer with 8 cores. `bench/run.ts` measures it.

export interface Limit {
  what: string;
  /** The most that is allowed. */
  limit: number;
  unit: string;
}

export const APP_LIMITS = {
  letter: { what: 'start of the app until a typed letter shows', limit: 900, unit: 'ms' },
  upload: { what: 'host memory for a file of 500 MB on its way', limit: 30, unit: 'MB' },
} satisfies Record<string, Limit>;

export const PROGRAM_LIMITS = {
  start: { what: 'start until its first answer', limit: 150, unit: 'ms' },
  memory: { what: 'memory', limit: 80, unit: 'MB' },
  call: { what: 'read a file for an agent, 95 %', limit: 5, unit: 'ms' },
  messages: { what: 'messages a second to the page for 10,000 events', limit: 25, unit: '' },
  frame: { what: 'longest frame meanwhile', limit: 50, unit: 'ms' },
  later: { what: 'window later than without it', limit: 50, unit: 'ms' },
  quit: { what: 'app ends later than without it', limit: 300, unit: 'ms' },
} satisfies Record<string, Limit>;

export const NEW_TASK_LIMITS = {
  letter: { what: 'work for a typed letter until it is painted, 95 %', limit: 8, unit: 'ms' },
  bubble: { what: 'work for Enter until the message is painted', limit: 16, unit: 'ms' },
} satisfies Record<string, Limit>;

export const RUNTIME_LIMITS = {
  start: { what: 'start until an empty page has loaded', limit: 1500, unit: 'ms' },
  call: { what: 'call from page to host and back', limit: 2, unit: 'ms' },
  bigCall: { what: 'the same with 5 MB both ways', limit: 2000, unit: 'ms' },
  file: { what: 'packaged file', limit: 5, unit: 'ms' },
  memory: { what: 'memory of host and browser with one window', limit: 400, unit: 'MB' },
} satisfies Record<string, Limit>;

export const COMPOSER_LIMITS = {
  pictures: {
    what: 'longest task while ten pictures of 12 megapixels are added',
    limit: 50,
    unit: 'ms',
  },
} satisfies Record<string, Limit>;

export const UPLOAD_LIMITS = {
  summary: { what: 'choose a folder until its summary shows', limit: 1000, unit: 'ms' },
  choose: { what: 'longest task while its files are looked at', limit: 100, unit: 'ms' },
  send: { what: 'longest task while it is packed and sent', limit: 50, unit: 'ms' },
  heap: { what: 'memory of the page meanwhile', limit: 200, unit: 'MB' },
} satisfies Record<string, Limit>;

export const MODEL_MENU_LIMITS = {
  open: { what: 'open the model menu', limit: 50, unit: 'ms' },
  tab: { what: 'turn to another of its tabs', limit: 16, unit: 'ms' },
} satisfies Record<string, Limit>;

export const FOLD_LIMITS = {
  event: { what: 'fold one more event, 95 %', limit: 500, unit: 'µs' },
  eventOf1000: { what: 'fold one more event, 95 %', limit: 1000, unit: 'µs' },
  eventOf5000: { what: 'fold one more event, 95 %', limit: 4000, unit: 'µs' },
  load: { what: 'load all at once, per event', limit: 20, unit: 'µs' },
} satisfies Record<string, Limit>;

export const SIDEBAR_LIMITS = {
  load: { what: 'take in the first answers', limit: 100, unit: 'ms' },
  frame: { what: 'take in the news of one chat', limit: 2, unit: 'ms' },
} satisfies Record<string, Limit>;

export const SIDEBAR_VIEW_LIMITS = {
  open: { what: 'first rows after the answers', limit: 100, unit: 'ms' },
  news: { what: 'take in and draw the news of one chat', limit: 2, unit: 'ms' },
  // The row, its mark and what these are made of.
  drawn: { what: 'components drawn for it', limit: 12, unit: '' },
  search: { what: 'longest task while typing in the search', limit: 16, unit: 'ms' },
  unfold: { what: 'open a project of 300 chats', limit: 50, unit: 'ms' },
} satisfies Record<string, Limit>;

export const FULL_ACCOUNT_LIMITS = {
  search: { what: 'key until the search for chats shows', limit: 60, unit: 'ms' },
  find: { what: 'letter until the chat is found', limit: 60, unit: 'ms' },
  places: { what: 'click until the places for a chat show', limit: 60, unit: 'ms' },
  move: { what: 'key until it stands in another project', limit: 60, unit: 'ms' },
  archive: { what: 'click until it is archived', limit: 60, unit: 'ms' },
  undo: { what: 'key until it is back', limit: 60, unit: 'ms' },
} satisfies Record<string, Limit>;

export const PROJECTS_LIMITS = {
  open: { what: 'first paint of the list after the data', limit: 100, unit: 'ms' },
  search: { what: 'longest task while typing in its search', limit: 16, unit: 'ms' },
} satisfies Record<string, Limit>;

export const SCHEDULES_LIMITS = {
  open: { what: 'first paint of the list after the last answer', limit: 100, unit: 'ms' },
  refresh: { what: 'longest task while the list is read again', limit: 16, unit: 'ms' },
  select: { what: 'longest task while tasks are looked at', limit: 16, unit: 'ms' },
} satisfies Record<string, Limit>;

export const ACCOUNT_LIMITS = {
  open: { what: 'first orders after the last answer', limit: 100, unit: 'ms' },
  scroll: { what: 'longest task while scrolling through them', limit: 50, unit: 'ms' },
  metric: { what: 'show what each chat has cost', limit: 50, unit: 'ms' },
} satisfies Record<string, Limit>;

export const MARKDOWN_LIMITS = {
  prose: { what: 'work for 32 characters of prose, 95 %', limit: 1.8, unit: 'ms' },
  code: { what: 'the same in one open code block of 64 KB, 95 %', limit: 3, unit: 'ms' },
  hostile: { what: 'longest work for marks that nothing closes', limit: 100, unit: 'ms' },
} satisfies Record<string, Limit>;

export const TIMELINE_LIMITS = {
  fresh: { what: 'open at the end in a fresh page', limit: 120, unit: 'ms' },
  open: { what: 'open for the first time', limit: 80, unit: 'ms' },
  reopen: { what: 'open again', limit: 50, unit: 'ms' },
  rowsInPage: { what: 'rows in the page', limit: 40, unit: '' },
  openGap: { what: 'distance from the end after opening', limit: 1, unit: 'px' },
  event: { what: 'work for one more event until it is painted, 95 %', limit: 16, unit: 'ms' },
  // Two frames of a screen with 60 a second.
  wheelFrame: { what: 'longest frame while scrolling above an answer', limit: 34, unit: 'ms' },
  wheelLate: { what: 'frames of more than 20 ms in 2 s of it', limit: 3, unit: '' },
  wheelEmpty: { what: 'frames with an empty strip', limit: 1, unit: '%' },
  delta: { what: 'work for a piece of an answer, 95 %', limit: 8, unit: 'ms' },
  deltaBeside: { what: 'the same for the map of 5,000 turns beside it', limit: 2, unit: 'ms' },
  key: { what: 'look at a typed letter while a request waits', limit: 0.1, unit: 'ms' },
  deltaGap: { what: 'distance from the end while it arrives', limit: 1, unit: 'px' },
  deltaRows: { what: 'stored rows drawn again meanwhile', limit: 0, unit: '' },
  deltaList: { what: 'times the list is drawn for each new part', limit: 2, unit: '' },
  stored: { what: 'lines move when the answer is stored', limit: 1, unit: 'px' },
  older: { what: 'lines move when older rows arrive', limit: 1, unit: 'px' },
  growing: { what: 'lines move when the last row grows', limit: 1, unit: 'px' },
  hostile: { what: 'longest work for marks that nothing closes', limit: 100, unit: 'ms' },
  find: { what: 'longest frame while finding a letter', limit: 100, unit: 'ms' },
} satisfies Record<string, Limit>;

export const CHAT_PAGE_LIMITS = {
  letter: { what: 'work for a letter typed beside an answer, 95 %', limit: 16, unit: 'ms' },
  longWord: { what: 'the same behind 30,000 letters without a blank', limit: 32, unit: 'ms' },
  request: { what: 'request until it stands in the dock', limit: 100, unit: 'ms' },
  reopen: { what: 'go back to a chat until its end shows', limit: 100, unit: 'ms' },
} satisfies Record<string, Limit>;

export const CHANGES_LIMITS = {
  list: { what: 'first rows of the changes, with the answer', limit: 100, unit: 'ms' },
  short: { what: 'open a patch of 10 lines', limit: 50, unit: 'ms' },
  long: { what: 'open a patch of 50,000 lines', limit: 50, unit: 'ms' },
  lines: { what: 'its lines in the page', limit: 100, unit: '' },
  wide: { what: 'open a patch with a line of 1 MB', limit: 50, unit: 'ms' },
  source: { what: 'open a source file of 1 MB', limit: 50, unit: 'ms' },
  document: { what: 'open a document of 1 MB', limit: 50, unit: 'ms' },
} satisfies Record<string, Limit>;

export const PANES_LIMITS = {
  frame: { what: 'longest frame while scrolling beside an answer', limit: 20, unit: 'ms' },
  // What they have said and done, which the user can scroll back to, takes half a megabyte.
  heap: { what: 'memory that 20 more turns of work leave behind', limit: 2, unit: 'MB' },
} satisfies Record<string, Limit>;

export const COMPUTER_LIMITS = {
  places: { what: 'open the menu of places again', limit: 50, unit: 'ms' },
  request: { what: 'request for a sensitive place until it shows', limit: 100, unit: 'ms' },
  log: { what: 'draws of the execution log in a frame', limit: 1, unit: '' },
  list: { what: 'first of 5,000 local sessions after the scan', limit: 100, unit: 'ms' },
  tick: { what: 'select one of them', limit: 16, unit: 'ms' },
  letter: { what: 'type a letter in their search', limit: 32, unit: 'ms' },
  preview: { what: 'preview of a session package of 50 MB', limit: 50, unit: 'ms' },
  previewBytes: { what: 'read of it', limit: 1.4, unit: 'MB' },
  diff: { what: 'compare two versions of 200 KB', limit: 35, unit: 'ms' },
  diffLines: { what: 'lines shown of each', limit: 81, unit: '' },
} satisfies Record<string, Limit>;

export const PREVIEW_LIMITS = {
  frame: { what: 'click on a link until the site shows in a frame', limit: 500, unit: 'ms' },
  view: { what: 'first page in a view of the desktop app', limit: 500, unit: 'ms' },
  picture: { what: 'picture of the view, which makes way for a menu', limit: 100, unit: 'ms' },
} satisfies Record<string, Limit>;

export const CLOUD_DESKTOP_LIMITS = {
  cold: {
    what: 'open the desktop until it streams, its screen not started',
    limit: 3000,
    unit: 'ms',
  },
  open: { what: 'the same with the screen running', limit: 500, unit: 'ms' },
  letter: { what: 'typed letter until it shows, 95 %', limit: 50, unit: 'ms' },
} satisfies Record<string, Limit>;

export const MEMORY_LIMITS = {
  heap: { what: 'memory that ten more sessions leave behind', limit: 1, unit: 'MB' },
  opened: { what: 'private memory above an empty page', limit: 60, unit: 'MB' },
  rested: { what: 'the same a minute later', limit: 28, unit: 'MB' },
} satisfies Record<string, Limit>;
