/*
 * Checks copying with a stubbed clipboard, from the modern call down to the oldest one. Each test
 * makes some of the ways fail, and looks at which one was used, what it was given and what it left
 * behind in the page.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { copyText, webClipboard } from './clipboard.ts';

const clipboard = { write: vi.fn(), writeText: vi.fn() };
const execCommand = vi.fn();

beforeEach(() => {
  // This also drops the implementations set by a test, so execCommand needs its own again below.
  vi.resetAllMocks();
  vi.stubGlobal('navigator', { clipboard });
  // The test's page may not copy by itself; what was selected is what would be copied.
  document.execCommand = execCommand;
  // Succeeds only while a text area with the right text has the focus, so a true result proves
  // that both were set up.
  execCommand.mockImplementation(() => {
    const { activeElement } = document;
    return activeElement instanceof HTMLTextAreaElement && activeElement.value === 'text';
  });
});

it('starts to write before the text is there', async () => {
  const text = Promise.withResolvers<string>();
  clipboard.write.mockImplementation(async ([item]: ClipboardItem[]) => {
    expect(await (await item?.getType('text/plain'))?.text()).toBe('later');
  });
  const copied = copyText(text.promise);
  // The call must come before the text is known: browsers may allow a write only shortly after the
  // user's press.
  expect(clipboard.write).toHaveBeenCalledOnce();
  text.resolve('later');

  expect(await copied).toBe(true);
  expect(clipboard.writeText).not.toHaveBeenCalled();
});

it.each([{ text: 'text' }, { text: Promise.resolve('text') }])(
  'falls back to older ways of copying',
  async ({ text }) => {
    clipboard.write.mockRejectedValue(new DOMException('no', 'NotAllowedError'));
    clipboard.writeText.mockRejectedValue(new DOMException('no', 'NotAllowedError'));

    expect(await copyText(text)).toBe(true);
    expect(clipboard.writeText.mock.calls).toEqual([['text']]);
    // The text area used for copying must not stay in the page.
    expect(document.querySelector('textarea')).toBeNull();
  },
);

it('copies by the older way from an open dialog too, and leaves the focus there', async () => {
  clipboard.writeText.mockRejectedValue(new DOMException('no', 'NotAllowedError'));
  const dialog = document.createElement('dialog');
  const button = document.createElement('button');
  dialog.append(button);
  document.body.append(dialog);
  // A modal dialog makes the page outside it inert, so a text area put there couldn't take the
  // focus.
  dialog.showModal();
  button.focus();

  expect(await copyText('text')).toBe(true);
  expect(document.activeElement).toBe(button);
  dialog.remove();
});

it('fails in words that the user can read', async () => {
  clipboard.write.mockRejectedValue(new Error('no'));
  // Either language will do, as this test sets none.
  await expect(webClipboard.writeText(Promise.reject(new Error('lost')))).rejects.toThrow(
    /复制失败，请手动复制|Couldn’t copy/,
  );
  // The stub has no way to read, so reading must fail with a message too.
  await expect(webClipboard.readText()).rejects.toThrow(/剪贴板|clipboard/);
});
