/*
 * Runs the files tab in a browser against faked answers of the server, and checks what a user
 * finds there by role, name and text. The shared answers describe a small project with one added
 * file, and a test replaces single ones to bring about failures, long files or late replies. Where
 * something has to change midway, a variable that the answers read is switched, and then a new
 * request, a refresh or a click on Retry makes the tab ask again. The state of the tab outlives a
 * single render, which one of the tests relies on.
 */
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { cleanup, fireEvent, screen, within } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import { renderDrawerTab } from '#testing/drawerTab.tsx';
import { FilesTabView } from './FilesTabView.tsx';

// The names and texts looked for below are the English ones.
initI18n({ initial: 'en' });

/**
 * The name is the last part of the path: "src/orders" gets the name "orders".
 */
const entry = (path: string, type: ProjectFileEntry['type'] = 'file'): ProjectFileEntry => ({
  path,
  name: path.slice(path.lastIndexOf('/') + 1),
  type,
});
/**
 * Each key is a folder, the empty one the top of the project, and holds only its direct children.
 * A file further down can thus be seen only after the folders above it were read one by one.
 */
const FOLDERS: Record<string, ProjectFileEntry[]> = {
  '': [entry('src', 'dir'), entry('README.md')],
  src: [entry('src/orders', 'dir'), entry('src/index.ts')],
  'src/orders': [entry('src/orders/reserve.ts')],
};
/**
 * Takes plain ASCII only: btoa refuses characters beyond Latin-1, and the length equals the size
 * in bytes just for such text. Further fields, such as truncated, go over the usual ones.
 */
const contentOf = (text: string, fields = {}) => ({
  content_base64: btoa(text),
  mime: 'text/plain',
  size: text.length,
  ...fields,
});
/**
 * Each file's text names its path, so a test can tell which file was read. The single change lies
 * two folders deep, which gives src and orders a dot and reserve.ts a letter.
 */
const answers = {
  'project.ListFiles': ({ path = '' }) => ({ entries: FOLDERS[path as string] }),
  'project.ReadFile': ({ path }: Record<string, unknown>) => contentOf(`This is ${String(path)}`),
  'project.SessionDiff': () => ({
    files: [{ path: 'src/orders/reserve.ts', status: 'added', patch: '@@ -0 +1 @@\n+a\n' }],
  }),
};

/**
 * Waits for the row. The name has to be the full accessible one, so a row with a mark is found
 * only together with the words of that mark.
 */
const item = (name: string) => screen.findByRole('treeitem', { name });
/**
 * Reads the titles, which hold the bare names without marks. Notes in the tree have another role
 * and are left out.
 */
const itemNames = () => screen.getAllByRole('treeitem').map(({ title }) => title);

it('shows the file that the page asks for, in its folder, with what was done to it', async () => {
  const showChanges = vi.fn();
  // Nobody opened src or orders: the request itself has to open them.
  const focusFile = { path: 'src/orders/reserve.ts', n: 1 };
  const { tell } = renderDrawerTab('files', FilesTabView, answers, { focusFile, showChanges });
  const chosen = await item('reserve.ts Added in this task');
  expect(chosen.getAttribute('aria-selected')).toBe('true');
  await item('src Files changed in this task');
  const code = await screen.findByRole('region', { name: 'src/orders/reserve.ts' });
  expect(code.textContent).toBe('This is src/orders/reserve.ts');

  // The pattern leaves room in the middle for the counts of added and deleted lines.
  fireEvent.click(screen.getByRole('button', { name: /^Added in this task.*View changes$/ }));
  // Compares all calls, so a second one would fail as well.
  expect(showChanges.mock.calls).toEqual([['src/orders/reserve.ts']]);

  // The same folder was closed meanwhile.
  fireEvent.click(await item('src Files changed in this task'));
  // Closing src also takes away the rows of orders and reserve.ts below it.
  expect(itemNames()).toEqual(['src', 'README.md']);
  // The path is the same as before, and only the new record with another n tells that it is asked
  // for again. The closed folder has to open once more.
  tell({ focusFile: { path: 'src/orders/reserve.ts', n: 2 } });
  await item('reserve.ts Added in this task');
});

it('follows the links of a document to the project’s other files and folders', async () => {
  // One link leads to a file. The other leads to a folder and is written with "./" in front and a
  // slash behind, which have to be resolved before the path matches an entry.
  const text = '[Code](src/index.ts), [all of it](./src/)';
  renderDrawerTab('files', FilesTabView, {
    ...answers,
    'project.ReadFile': ({ path }) => contentOf(path === 'README.md' ? text : 'let x'),
  });
  fireEvent.click(await item('README.md'));
  fireEvent.click(await screen.findByRole('link', { name: 'all of it' }));
  await item('index.ts');
  // Found without waiting, since a link to a folder only opens it in the tree and leaves the
  // document in view.
  fireEvent.click(screen.getByRole('link', { name: 'Code' }));
  await screen.findByRole('region', { name: 'src/index.ts' });
});

it('shows the file again that was open when the user went to another chat', async () => {
  // The second render gets the very same request. It has been answered already and mustn't win
  // over the file that the user chose later.
  const focusFile = { path: 'src/index.ts', n: 1 };
  renderDrawerTab('files', FilesTabView, answers, { focusFile });
  fireEvent.click(await item('orders Files changed in this task'));
  fireEvent.click(await item('reserve.ts Added in this task'));
  // Unmounts the tab, as leaving the chat does. What was open can come back only from state kept
  // outside the component.
  cleanup();
  renderDrawerTab('files', FilesTabView, answers, { focusFile });
  await screen.findByRole('region', { name: 'src/orders/reserve.ts' });
  await item('reserve.ts Added in this task');
});

it('is walked through by keyboard', async () => {
  renderDrawerTab('files', FilesTabView, answers);
  // Focusing a row makes it the tab stop, from which the keys are counted.
  (await item('src Files changed in this task')).focus();
  // Right on a closed folder opens it and leaves the focus there. The wait is needed because its
  // content is read only then.
  await userEvent.keyboard('{ArrowRight}');
  await item('index.ts');
  // From the open src, Right goes to its first child, orders, and Down to index.ts, since orders
  // is closed. Enter has to become a click on the button, which a bare keydown event from
  // fireEvent wouldn't cause.
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{Enter}');
  await screen.findByRole('region', { name: 'src/index.ts' });
  // On a file, Left goes up to the folder that holds it; pressed again there, it closes that
  // folder.
  await userEvent.keyboard('{ArrowLeft}');
  expect(document.activeElement).toBe(await item('src Files changed in this task'));
  await userEvent.keyboard('{ArrowLeft}');
  expect(itemNames()).toEqual(['src', 'README.md']);
  await userEvent.keyboard('{End}');
  expect(document.activeElement).toBe(await item('README.md'));
});

it('finds files by their name, wherever they lie', async () => {
  renderDrawerTab('files', FilesTabView, answers);
  const search = await screen.findByRole('textbox', { name: 'Filter files' });
  // The spaces and capitals have to be ignored. No folder was opened, so the search itself has to
  // read src and src/orders.
  fireEvent.change(search, { target: { value: ' RESERVE ' } });
  // Polled, as the match appears only when the folders on the way have been read. Just the file is
  // listed, without its folders.
  await expect.poll(itemNames).toEqual(['reserve.ts']);
  fireEvent.change(search, { target: { value: 'nothing' } });
  await screen.findByText('No matching files');
});

it('follows what the agent does, without moving what is read', async () => {
  // Long enough for the view to be scrolled by 1000 px.
  const readme = Array.from({ length: 200 }, (_, index) => `line ${index}`).join('\n');
  let isLater = false;
  const { tell } = renderDrawerTab('files', FilesTabView, {
    ...answers,
    'project.ListFiles': () => ({
      entries: [entry('a.txt'), ...(isLater ? [entry('b.txt')] : [])],
    }),
    'project.ReadFile': () => contentOf(isLater ? `${readme}\nthe end` : readme),
  });
  fireEvent.click(await item('a.txt'));
  const code = await screen.findByRole('region', { name: 'a.txt' });
  // Stands for a user who reads in the middle of the file.
  code.scrollTop = 1000;
  isLater = true;
  // Only the number changes, so the tree and the file are read again while the path stays as it
  // is.
  tell({ refreshKey: 1 });
  await item('b.txt');
  await expect.poll(() => code.textContent).toContain('the end');
  // The first half guards against an element that was replaced: a detached one would give false
  // here, which isn't 1000.
  expect(code.isConnected && code.scrollTop).toBe(1000);
});

it('opens a long document as source, which is there at once', async () => {
  // Nine characters 20,000 times make 180,000, which is above the limit of 102,400 up to which a
  // document is previewed unasked.
  const text = '# Title\n\n'.repeat(20_000);
  renderDrawerTab(
    'files',
    FilesTabView,
    { ...answers, 'project.ReadFile': () => contentOf(text, { truncated: true }) },
    { focusFile: { path: 'README.md', n: 1 } },
  );
  await screen.findByRole('region', { name: 'README.md' });
  expect(screen.getByRole('radio', { name: 'Source' }).ariaChecked).toBe('true');
  // The note comes from the truncated field of the answer, not from the length of the text.
  expect(screen.getByText('Large file. Showing the first 1 MiB.')).toBeTruthy();
});

// Each row gives the error code, the path and the whole text expected in place of the file. The
// pattern for the deleted file ends with $, so neither a hint nor a Retry button may follow its
// title.
it.each([
  ['a file that may not be seen', 'NOT_FOUND', 'src/.env', /^File not found.*Sensitive files/],
  ['one that the session deleted', 'NOT_FOUND', 'old.ts', /^File not found or can’t be viewed$/],
  ['a failure', 'INTERNAL', 'a.ts', /^Couldn’t load/],
])('says why there is nothing to see of %s', async (_name, code, path, text) => {
  const failing = {
    ...answers,
    'project.SessionDiff': () => ({ files: [{ path: 'old.ts', status: 'deleted' }] }),
    'project.ReadFile': () => {
      // The status is 404 in all three cases, so the INTERNAL row also shows that the code decides
      // and not the status.
      throw new ApiError(code, 'No', 404);
    },
  };
  renderDrawerTab('files', FilesTabView, failing, { focusFile: { path, n: 1 } });
  // Polled, because the text for loading stands in the same place at first.
  await expect.poll(() => document.querySelector('.fl-view > .empty')?.textContent).toMatch(text);
});

it('says that the files’ device is away, and tries again when asked', async () => {
  let isAway = true;
  renderDrawerTab('files', FilesTabView, {
    ...answers,
    'project.ListFiles': () => {
      const details = { reason: 'machine_offline' };
      // The details carry the reason from which the tab tells that the device is offline.
      if (isAway) throw new ApiError('ENV_NOT_READY', '', 409, { details } as never);
      return { entries: [entry('a.ts')] };
    },
  });
  // The button is looked for only beside this text, so that it is the Retry of this very message.
  const note = (await screen.findByText('Device offline')).parentElement!;
  // Has to be switched before the click, as the click asks for the folder at once.
  isAway = false;
  fireEvent.click(within(note).getByRole('button', { name: 'Retry' }));
  await item('a.ts');
});

it('loads a sent file again when it is asked for again', async () => {
  // Makes a new response for each call, since the body of a response can be read only once.
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('tea'));
  let isAway = true;
  const att = { ref: 'att_1', name: 'a.txt' };
  const { tell } = renderDrawerTab(
    'files',
    FilesTabView,
    {
      ...answers,
      'session.GetAttachmentURL': () => {
        if (isAway) throw new ApiError('INTERNAL', 'No', 500);
        return { url: 'https://store/a' };
      },
    },
    { focusFile: { path: '', n: 1, att } },
  );
  await screen.findByText(/downloaded instead/);
  isAway = false;
  // The attachment is the same, but the new n changes the key of the preview, which is then
  // mounted anew and asks for the address again.
  tell({ focusFile: { path: '', n: 2, att } });
  await screen.findByLabelText('a.txt', { selector: '.code-source' });
  vi.restoreAllMocks();
});

it('has nothing to show of a chat without a project', () => {
  const sess = fakeSession({ session_id: 's1', standalone: true });
  renderDrawerTab('files', FilesTabView, answers, { sess });
  // The panel is a region itself, so finding none means that it wasn't drawn at all.
  expect(screen.queryByRole('region')).toBeNull();
});

it('says what it doesn’t know of many files, and of a search that goes on', async () => {
  // Keeps the reading of src open until the test resolves it, so the state in between can be
  // looked at.
  const deep = Promise.withResolvers<object>();
  renderDrawerTab('files', FilesTabView, {
    ...answers,
    'project.ListFiles': ({ path }) =>
      path ? deep.promise : { entries: FOLDERS[''], truncated: true },
  });
  // The top folder has two entries and is marked as truncated, so the note counts those two.
  await screen.findByText('Showing the first 2');
  const search = screen.getByRole('textbox', { name: 'Filter files' });
  fireEvent.change(search, { target: { value: 'nothing' } });
  // Nothing matches so far, but src is still being read, and the text mustn't yet say that there
  // is no such file.
  await screen.findByText('Loading…');
  deep.resolve({ entries: [] });
  // All folders have answered now, yet the top one was cut. The answer therefore speaks only of
  // the folders read so far.
  await screen.findByText('No matching files in the folders read so far');
});

it('marks the changed files once they are known after a failure', async () => {
  let isAway = true;
  renderDrawerTab('files', FilesTabView, {
    ...answers,
    'project.SessionDiff': () => {
      if (isAway) throw new ApiError('INTERNAL', 'No', 500);
      // From here on the shared answer with the added file is used.
      return answers['project.SessionDiff']();
    },
  });
  await screen.findByText('Couldn’t load changes: No');
  isAway = false;
  // The files loaded well from the start, so this Retry is the one in the banner about the
  // changes.
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }));
  // The dot on src shows that the changes were asked for again and have reached the tree.
  await item('src Files changed in this task');
});
