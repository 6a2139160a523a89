/*
 * Checks which road a file takes to become an attachment, and what the user is told when that
 * fails. The service, the desktop host and `XMLHttpRequest` are all replaced: `created` and
 * `hostAnswer` give different ids, so a result shows who sent the file, and `puts` records what
 * the page sent. The second half covers sessions on this computer, where files are named or copied
 * instead of uploaded.
 */
import type { FilesPort } from '@qd/core/platform/ports.ts';
import { HttpAbortError } from '@qd/core/runtime.ts';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { uploadAttachment, type UploadTarget } from './uploadAttachment.ts';

const MB = 1024 * 1024;
/**
 * The content is three bytes whatever the size says. The property is overridden so that limits of
 * many megabytes can be tested without filling memory.
 */
const fakeFile = (name: string, type: string, size = 3) => {
  const file = new File(['abc'], name, { type });
  Object.defineProperty(file, 'size', { value: size });
  return file;
};
const png = (size?: number) => fakeFile('a.png', 'image/png', size);
const pdf = (size?: number) => fakeFile('a.pdf', 'application/pdf', size);

/**
 * Read when a request is created, so a test has to set it before the upload gets that far.
 */
let putStatus: number;
const puts: unknown[] = [];

/** Answers each request with `putStatus`, where 0 stands for a lost connection. */
class FakeRequest extends EventTarget {
  upload = new EventTarget();
  status = putStatus;
  sent: unknown[] = [];
  open = (...request: unknown[]) => this.sent.push(...request);
  setRequestHeader = (name: string, value: string) => this.sent.push(`${name}: ${value}`);
  send() {
    puts.push(this.sent);
    // Answers after `send` has returned, as a real request would, and not in the middle of the
    // call.
    queueMicrotask(() => this.dispatchEvent(new Event(this.status ? 'load' : 'error')));
  }
}

/**
 * Names neither a kind nor a content type, so the attachment has to fall back on those of the
 * file.
 */
const created = { attachment_id: 'att_1', upload_url: 'https://store/1' };
/**
 * Gives back the spy beside the target, so that a test can count the calls or change the answer.
 */
const target = (fields: Partial<UploadTarget> = {}) => {
  const call = vi.fn(async () => created);
  return { call, api: { call } as unknown as UploadTarget['api'], sessionId: 's1', ...fields };
};
const hostAnswer = async () =>
  ({ ok: true, status: 200, upload: { attachment_id: 'att_h' } }) as const;
/**
 * A size of 7 marks the file that has a path; others have none and must go by their bytes or by
 * the page.
 */
const desktop = () => ({
  pathOf: vi.fn(async (file: Blob) => (file.size === 7 ? '/a' : undefined)),
  uploadLocal: vi.fn(hostAnswer),
  uploadBytes: vi.fn(hostAnswer),
});

// Texts are compared in English, and the status and the list of puts are shared, so they are set
// anew before each test.
beforeEach(() => {
  initI18n({ initial: 'en' });
  vi.stubGlobal('XMLHttpRequest', FakeRequest);
  putStatus = 200;
  puts.length = 0;
});

// The two sizes around 5 MB pin the limit: exactly 5 MB still goes to the host, one byte more goes
// by the page.
it.each([
  { file: png(7), road: 'uploadLocal', why: 'the host reads a picked file itself' },
  { file: png(5 * MB), road: 'uploadBytes', why: 'a pasted picture has no path' },
  { file: png(5 * MB + 1), road: 'page', why: 'it is too large for the way to the host' },
  { file: png(0), road: 'page', why: 'it has no bytes' },
  { file: pdf(), road: 'page', why: 'only pictures go to the host in memory' },
])('sends $file.name of $file.size bytes by $road: $why', async ({ file, road }) => {
  const files = desktop();
  const to = target({ files });
  const { ref } = await uploadAttachment(to, file);
  // For `uploadBytes` both sides are [0, 1, 0], which shows that the road was taken once and the
  // others not at all.
  expect([
    files.uploadLocal.mock.calls.length,
    files.uploadBytes.mock.calls.length,
    to.call.mock.calls.length,
  ]).toEqual(['uploadLocal', 'uploadBytes', 'page'].map((name) => Number(name === road)));
  expect(ref).toBe(road === 'page' ? 'att_1' : 'att_h');
});

it('tells why the host couldn’t send a file, and tries no other road', async () => {
  const failure = { httpStatus: 429, body: { code: 'RATE_LIMITED' } };
  const uploadBytes = async () => ({ ok: false, failure }) as const;
  // Without `uploadLocal` no path is asked for, and the small picture goes straight to
  // `uploadBytes`.
  const to = target({ files: { uploadBytes } });
  await expect(uploadAttachment(to, png())).rejects.toMatchObject({ status: 429 });
  expect(to.call).not.toHaveBeenCalled();
});

it('puts the file at the signed address with its type alone', async () => {
  const to = target();
  const attachment = await uploadAttachment(to, fakeFile('notes', ''));
  // No content type here, since it is sent along for pictures only.
  const create = { session_id: 's1', kind: 'attached_file', size: 3, name: 'notes' };
  expect(to.call).toHaveBeenCalledWith('session.CreateAttachmentUpload', create);
  const type = 'application/octet-stream';
  // Equal as a whole, so a further header, such as one that tells who the user is, would fail the
  // test.
  expect(puts).toEqual([['PUT', 'https://store/1', `Content-Type: ${type}`]]);
  expect(attachment).toEqual({
    kind: 'attached_file',
    ref: 'att_1',
    name: 'notes',
    size: 3,
    content_type: type,
  });
});

/**
 * Turns a rejection into the text the user would read. A success gives 'none', so an upload that
 * should have failed shows up as a plain mismatch.
 */
const failure = (work: Promise<unknown>) =>
  work.then(
    () => 'none',
    (error: unknown) => uiErrorText(error),
  );

it.each([
  { status: 403, text: 'Upload failed (403)' },
  { status: 0, text: 'Upload failed. Check your network and try again' },
])('tells of a transfer that ended with $status', async ({ status, text }) => {
  putStatus = status;
  expect(await failure(uploadAttachment(target(), pdf()))).toBe(text);
});

// The cancelling happens while the service is answering. The answer still arrives, but
// `unlessAborted` drops it and throws before the file is put anywhere.
it('puts nothing once it is cancelled', async () => {
  const controller = new AbortController();
  const to = target();
  to.call.mockImplementation(async () => {
    controller.abort();
    return created;
  });
  const upload = uploadAttachment(to, pdf(), { signal: controller.signal });
  await expect(upload).rejects.toBeInstanceOf(HttpAbortError);
  expect(puts).toEqual([]);
});

describe('for a session on this computer', () => {
  // `found` is what the search for the file answers, and `copied` what copying it answers, which
  // succeeds unless a test says otherwise.
  const local = (
    found: Awaited<ReturnType<NonNullable<FilesPort['localRef']>>>,
    copied: Awaited<ReturnType<NonNullable<FilesPort['copyLocal']>>> = {
      ok: true,
      path: '/project/a.pdf',
      copied: true,
    },
  ) => {
    const files = { ...desktop(), localRef: async () => found, copyLocal: async () => copied };
    return target({ files, localRef: true });
  };
  const outside = { ok: false, reason: 'outside' } as const;

  it('names files of the project, copies others into it, and uploads pictures', async () => {
    const attachment = { kind: 'local_file', ref: '/project/a.pdf', name: 'a.pdf', size: 3 };
    // The copy would give the same path, so the result alone can't tell the two apart; `onCopying`
    // shows below that a copy was made.
    const inside = local({ ok: true, path: '/project/a.pdf' });
    expect(await uploadAttachment(inside, pdf())).toEqual(attachment);
    const onCopying = vi.fn();
    expect(await uploadAttachment(local(outside), pdf(), { onCopying })).toEqual(attachment);
    expect(onCopying).toHaveBeenCalledOnce();
    // A picture is uploaded even though the session is local and the file could be named.
    expect(await uploadAttachment(inside, png())).toMatchObject({ kind: 'image', ref: 'att_h' });
  });

  it.each([
    { why: 'no folder', to: local({ ok: false, reason: 'no_folder' }), text: /^No project folder/ },
    { why: 'too large', to: local(outside), size: 26 * MB, text: /^a.pdf exceeds 25 MB/ },
    {
      why: 'no room left',
      to: local(outside),
      size: 20 * MB,
      text: /^“a.pdf” not added: .*100 MB/,
    },
    {
      why: 'a full disk',
      to: local(outside, { ok: false, reason: 'no_space' }),
      text: /^Not enough disk space/,
    },
  ])('tells of $why', async ({ to, size, text }) => {
    // 26 MB fails at the limit for one file, before the room is looked at. 20 MB passes that but
    // exceeds these 15 MB. The cases without a size have 3 bytes, so the full disk is met in the
    // copying itself.
    const copyRoom = () => 15 * MB;
    expect(await failure(uploadAttachment(to, pdf(size), { copyRoom }))).toMatch(text);
  });
});
