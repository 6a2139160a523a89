/*
 * Drives a list of pending attachments through upload, conversion, retry, removal, sending and
 * closing, with promises that the tests settle by hand in place of a service and a worker. The
 * helper builds the list and records its uploads in the order they start, and a short wait lets
 * the chained async steps finish before the state is read. Revoked object URLs gather in an array
 * shared by the tests and emptied after each one, so a test can tell which thumbnails were freed.
 */
import type { Attachment } from '@qd/contracts/events.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import {
  attachmentPolicy,
  type AttachmentSettings,
  type UploadOptions,
} from '../attachmentSettings.ts';
import { createAttachmentList } from './createAttachmentList.ts';

const png = new File(['a'], 'a.png', { type: 'image/png' });
const pdf = new File(['abc'], 'a.pdf', { type: 'application/pdf' });
const heic = new File(['h'], 'me.HEIC', { type: 'image/heic' });

const revoked: string[] = [];
beforeEach(() => {
  initI18n({ initial: 'en' });
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => void revoked.push(url));
});
afterEach(() => void (revoked.length = 0));
/**
 * A timer runs after the pending microtasks, so settled promises and the delayed drop of a closed
 * list are through when this resolves.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/** A list whose uploads and conversions end when the test says so. */
function open(settings: Partial<AttachmentSettings> = {}) {
  // Indexed by the order in which uploads start, from 0, while entry ids count from 1: the first
  // upload here belongs to entry 1.
  const uploads: (UploadOptions & PromiseWithResolvers<Attachment>)[] = [];
  const conversion = Promise.withResolvers<Blob | undefined>();
  let thumbs = 0;
  const all: AttachmentSettings = {
    images: true,
    thumbnailer: {
      thumb: async () => `blob:${(thumbs += 1)}`,
      convert: () => conversion.promise,
    },
    upload(_file, options) {
      const upload = { ...options, ...Promise.withResolvers<Attachment>() };
      uploads.push(upload);
      return upload.promise;
    },
    ...settings,
  };
  const list = createAttachmentList(() => ({ settings: all, policy: attachmentPolicy(all) }));
  const notices: (string | null)[] = [];
  return {
    list,
    uploads,
    conversion,
    notices,
    add: (...files: File[]) => list.add(files, (notice) => notices.push(notice)),
    states: () => list.getState().entries.map(({ file, status }) => `${file.name} ${status}`),
  };
}

it('uploads each file at once, and leaves thumbnails to the message that shows them', async () => {
  const { list, uploads, add, states } = open();
  add(png);
  add(pdf);
  uploads[0]?.onProgress?.(0.5);
  expect(list.progress.getState().byId).toEqual({ 1: 0.5 });
  uploads[0]?.resolve({ ref: 'att_1' });
  uploads[1]?.resolve({ ref: 'att_2' });
  await settle();
  expect(states()).toEqual(['a.png done', 'a.pdf done']);
  expect(list.ready().attachments).toEqual([
    { ref: 'att_1', previewUrl: 'blob:1' },
    { ref: 'att_2' },
  ]);

  const report = list.send();
  // What is removed while its message is on the way still shows there.
  list.remove(1);
  // The entry left the list while its message was on the way, and success hands the thumbnail over
  // to the message, so blob:1 must not be revoked at either step.
  report(true);
  expect([states(), revoked]).toEqual([[], []]);
});

it('tries a failed upload anew, and forgets a removed one', async () => {
  const { list, uploads, add, states } = open();
  add(pdf);
  uploads[0]?.onProgress?.(0.9);
  uploads[0]?.reject(new Error('refused'));
  await settle();
  expect(list.getState().entries).toMatchObject([{ status: 'failed', error: 'refused' }]);
  // The entry has no picture left to convert, so this starts a second upload, found at index 1.
  // The 0.9 of the first run must be gone.
  list.retry(1, () => {});
  expect([states(), list.progress.getState().byId]).toEqual([['a.pdf uploading'], {}]);

  list.remove(1);
  expect(uploads[1]?.signal?.aborted).toBe(true);
  // An answer that comes after the abort is ignored and doesn't bring the entry back.
  uploads[1]?.resolve({ ref: 'att_1' });
  await settle();
  expect(states()).toEqual([]);
});

it('converts pictures that agents can’t read, behind the other files', async () => {
  const { list, uploads, conversion, add, states } = open();
  add(heic, pdf);
  // The picture was picked first but is listed second, because the list appends what needs no
  // conversion before it appends the pictures.
  expect(states()).toEqual(['a.pdf uploading', 'me.HEIC converting']);
  conversion.resolve(new Blob(['jpeg']));
  await settle();
  expect(list.getState().entries[1]).toMatchObject({
    file: { name: 'me.jpg', type: 'image/jpeg', lastModified: heic.lastModified },
    kind: 'image',
    status: 'uploading',
    convertedFrom: 'HEIC',
  });
  expect(uploads).toHaveLength(2);
});

// No result leaves a failed entry, and the last notice is still the null from adding. The second
// result is one byte over 5 MB, so its entry goes and a notice names the JPEG.
it.each([
  { result: undefined, states: ['me.HEIC failed'], notice: null },
  {
    result: new Blob([new Uint8Array(5 * 1024 * 1024 + 1)]),
    states: [],
    notice: 'me.jpg exceeds 5 MB. Choose a smaller file.',
  },
])('keeps a picture that can’t be converted, and drops one that grew too large', async (end) => {
  const { conversion, notices, add, states } = open();
  add(heic);
  conversion.resolve(end.result);
  await settle();
  expect([states(), notices.at(-1)]).toEqual([end.states, end.notice]);
});

it('counts a local file only once it is copied', async () => {
  // The size is faked, which spares the test from allocating 90 MB.
  const size = { value: 90 * 1024 * 1024 };
  const large = Object.defineProperty(new File(['x'], 'large'), 'size', size);
  const { uploads, notices, add } = open({ localRef: true });
  add(large, pdf);
  // The room leaves out the asking file itself. The large one counts nothing until its copying
  // starts, so the room is first 100 MB, then 100 - 90 = 10 MB.
  expect(uploads[1]?.copyRoom?.()).toBe(100 * 1024 * 1024);
  uploads[0]?.onCopying?.();
  expect(uploads[1]?.copyRoom?.()).toBe(10 * 1024 * 1024);
  expect(notices).toEqual([null]);
});

it('hands over the files themselves while there is no session', async () => {
  const { list, add } = open({ upload: undefined });
  add(png, pdf);
  await settle();
  expect(list.ready()).toEqual({
    attachments: [],
    staged: [
      { file: png, previewUrl: 'blob:1' },
      { file: pdf, previewUrl: '' },
    ],
  });
});

it('drops everything when it is closed, unless it opens again at once', async () => {
  const { list, uploads, conversion, notices, add, states } = open();
  const close = list.open();
  add(png, heic);
  await settle();
  close();
  // Opened again before the microtask of the first close runs, so that microtask finds the list
  // open and drops nothing.
  const closeAgain = list.open();
  await settle();
  expect(states()).toHaveLength(2);

  closeAgain();
  await settle();
  expect([states(), revoked, uploads[0]?.signal?.aborted]).toEqual([[], ['blob:1'], true]);
  // The conversion ends after its entry is gone, so it must add neither an entry nor a notice.
  conversion.resolve(undefined);
  await settle();
  expect([states(), notices]).toEqual([[], [null]]);
});
