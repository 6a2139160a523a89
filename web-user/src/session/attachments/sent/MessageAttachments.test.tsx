/*
 * Renders the attachments of a message with a fake platform and a fake service, and checks what a
 * user would find: grouped chips, the enlarged picture, previews and downloads. The render helper
 * returns the two mocks, so a test can tell whether an address was asked for and what was opened
 * outside. Chips are found by their accessible names in English, which is why the language is set
 * before each test.
 */
import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '../../../testing/fakePlatform.ts';
import { MessageAttachments, type MessageAttachmentsProps } from './MessageAttachments.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

/**
 * A data address carries the picture in itself, so showing it needs no signed address.
 */
const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
/**
 * Waiting inside act lets React apply the state changes that follow from resolved promises.
 */
const settle = () => act(async () => new Promise((resolve) => setTimeout(resolve, 20)));

/**
 * The service answers any operation with the same address, and only the part of the app's services
 * used here is supplied. The props come last, so a test can replace the session.
 */
function show(attachments: AttachmentView[], props: Partial<MessageAttachmentsProps> = {}) {
  const call = vi.fn(async (_operation: string, _body: object) => ({ url: 'https://store/a' }));
  const openExternal = vi.fn();
  render(
    <PlatformProvider platform={fakePlatform({ openExternal })}>
      <AppServicesProvider value={{ api: { call } } as unknown as AppServices}>
        <MessageAttachments sessionId="s1" attachments={attachments} {...props} />
      </AppServicesProvider>
    </PlatformProvider>,
  );
  return { call, openExternal };
}
/**
 * Texts of neighbouring chips run together without a space: a.pngcut.png is two chips.
 */
const groups = () => screen.queryAllByRole('group').map((group) => group.textContent);

it('shows pictures, files and notes, and nothing twice', () => {
  const note = { url: 'http://localhost', selector: 'h1', text: 'larger' };
  show([
    { id: '/home/lin/report.pdf', kind: 'local_file' },
    { id: 'att_v', kind: 'attached_file', name: 'tour.mp4', size: 2 * 1024 * 1024 },
    { id: 'att_o', kind: 'image', name: 'overview.jpg', derivedFrom: 'att_v', previewUrl: PIXEL },
    { id: 'att_p', kind: 'image', name: 'a.png', previewUrl: PIXEL },
    { id: 'att_q', kind: 'image', name: 'cut.png', derivedFrom: 'att_p', previewUrl: PIXEL },
    { id: 'x', kind: 'upload', name: 'hidden' },
    { id: 'ann_1', kind: 'annotations', annotations: [note, note] },
  ]);
  // The overview is missing because its source, the video, is a file of the same message. The cut
  // picture stays, as its source is itself a picture. The upload has no chip, and two notes share
  // one.
  expect(groups()).toEqual(['a.pngcut.png', 'report.pdfLocal filetour.mp42.0 MB', '2 annotations']);
  expect(screen.getByTitle('/home/lin/report.pdf').tagName).toBe('SPAN');
});

it('shows the thumbnail of a picture just sent, and the whole of it when opened', async () => {
  const { call } = show([{ id: 'att_new', kind: 'image', name: 'a.png', previewUrl: PIXEL }]);
  expect(call).not.toHaveBeenCalled();
  const chip = screen.getByRole('button', { name: 'Preview image a.png' });
  // Firing a click doesn't move the focus, so it is set by hand for the check that closing gives
  // it back.
  chip.focus();
  fireEvent.click(chip);
  await settle();
  expect(call).toHaveBeenCalledWith('session.GetAttachmentURL', {
    session_id: 's1',
    attachment_id: 'att_new',
  });
  expect(screen.getByRole('img', { name: 'a.png' }).getAttribute('src')).toBe('https://store/a');

  fireEvent.click(screen.getByRole('button', { name: 'Close preview' }));
  expect([screen.queryByRole('dialog'), document.activeElement]).toEqual([null, chip]);
});

it('says so when a picture can’t be had', async () => {
  // An explicit undefined overrides the helper's session, which leaves no way to ask for an
  // address.
  show([{ id: 'att_lost', kind: 'image', name: 'a.png' }], { sessionId: undefined });
  expect(groups()).toEqual(['a.pngImage can’t be loaded right now']);
  expect(screen.getByRole<HTMLButtonElement>('button').disabled).toBe(true);
});

it('looks at a file beside the chat, or downloads it, again after a failure', async () => {
  const onPreview = vi.fn(() => true);
  const file = { id: 'att_f', kind: 'attached_file', name: 'README.md' };
  const { call, openExternal } = show([file, { ...file, id: 'att_z', name: 'a.zip' }], {
    onPreview,
  });
  // The callback returns true, so the click ends there and no address is fetched.
  fireEvent.click(screen.getByRole('button', { name: 'Preview file README.md' }));
  expect(onPreview).toHaveBeenCalledWith(file);
  expect(call).not.toHaveBeenCalled();

  // Only the next call fails. The first click on the archive shows the failure, and the second
  // gets the address, so exactly one is opened.
  call.mockRejectedValueOnce(new Error('gone'));
  const zip = screen.getByRole('button', { name: 'Download file a.zip' });
  fireEvent.click(zip);
  await settle();
  expect(zip.textContent).toContain('Can’t download right now. Click to retry');
  fireEvent.click(zip);
  await settle();
  expect(openExternal.mock.calls).toEqual([['https://store/a']]);
});
