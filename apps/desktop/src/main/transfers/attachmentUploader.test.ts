/*
 * Checks the attachment uploader against a local HTTP store and a mocked `kelvanePost`, so that
 * bytes really travel while the service's answers are set by each test. The first two tests look
 * at what the store receives and what the caller gets back. The third checks that a refused path
 * fails before the service is asked, and the last follows eleven uploads through the limit of
 * eight, cancelling along the way.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { buffer, text } from 'node:stream/consumers';
import { describe, expect, it, vi } from 'vitest';
import { startStore, useTransferFolder } from '../testing/transfers.ts';
import { createAttachmentUploader } from './attachmentUploader.ts';

const { at, start } = useTransferFolder();

describe('an attachment', () => {
  const create = (size: number) => ({ session_id: 's1', size, name: 'a' });

  it('goes to an address that the page never learns', async () => {
    // Collects one line per request that reaches the store, so its length also shows whether a
    // request came at all.
    const got: string[] = [];
    const upload_url = await startStore(async (request, response) => {
      got.push(`${request.headers['content-type']} ${await text(request)}`);
      response.end();
    });
    const { deps, events, kelvanePost } = await start();
    kelvanePost.mockResolvedValue({ ok: true, data: { attachment_id: 'att_1', upload_url } });
    const { upload, uploadBytes } = createAttachmentUploader(deps);

    const sent = await upload({ id: 'u1', path: at('shown/a.txt'), create: create(3) });
    const type = 'application/octet-stream';
    const record = { attachment_id: 'att_1', content_type: type };
    // The result holds the service's record without `upload_url`; the type is the fallback, as
    // neither side named one.
    expect(sent).toEqual({ ok: true, status: 200, upload: record });
    expect(events.at(-1)).toEqual({ id: 'u1', ratio: 1 });

    const picture = { ...create(2), content_type: 'image/png' };
    await uploadBytes({ id: 'u2', data: Buffer.from('hi'), create: picture });
    expect(got).toEqual([`${type} abc`, 'image/png hi']);

    // It has grown since it was chosen.
    events.length = 0;
    // The file still holds three bytes, but two are declared. The service has already made the
    // record, so the answer is ok with status 0, while no request reaches the store and no
    // progress is told.
    const old = await upload({ id: 'u3', path: at('shown/a.txt'), create: create(2) });
    expect(old).toMatchObject({ ok: true, status: 0 });
    expect([got.length, events]).toEqual([2, []]);
  });

  it('arrives unchanged, however large', async () => {
    const data = randomBytes(3_000_000);
    await writeFile(at('shown/large'), data);
    let isSame = false;
    const upload_url = await startStore(async (request, response) => {
      isSame = (await buffer(request)).equals(data);
      response.end();
    });
    const { deps, kelvanePost } = await start();
    kelvanePost.mockResolvedValue({ ok: true, data: { upload_url } });
    const { upload } = createAttachmentUploader(deps);
    await upload({ id: 'u1', path: at('shown/large'), create: create(data.length) });
    expect(isSame).toBe(true);
  });

  it('is refused outside of what the user has shown, before the service hears of it', async () => {
    const { deps, kelvanePost } = await start();
    const { upload } = createAttachmentUploader(deps);
    await mkdir(at('hidden'));
    await writeFile(at('hidden/secret'), 'abc');
    // The link itself lies inside the shown folder, but its real target doesn't. 'junction'
    // matters on Windows alone; other platforms ignore it.
    await symlink(at('hidden'), at('shown/link'), 'junction');
    for (const file of ['hidden/secret', 'shown/link/secret', 'shown/missing']) {
      const request = { id: 'u1', path: at(file), create: create(3) };
      await expect(upload(request)).rejects.toThrow('文件不在已授权的范围内');
    }
    // Holds because the path is checked before the upload asks for a place or calls the service.
    expect(kelvanePost).not.toHaveBeenCalled();
  });

  it('waits while eight others go, and leaves the line when cancelled', async () => {
    const answers: ((answer: { ok: false; failure: { httpStatus: number } }) => void)[] = [];
    const { deps, kelvanePost } = await start();
    // Keeps each call open until the test answers it, so the test decides when a place becomes
    // free.
    kelvanePost.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    const uploader = createAttachmentUploader(deps);
    const ids = Array.from({ length: 11 }, (_, index) => `u${index}`);
    const uploads = ids.map((id) =>
      uploader.uploadBytes({ id, data: Buffer.from('abc'), create: create(3) }),
    );
    // u0 is already running, so its id is refused before the path is looked at.
    await expect(uploader.upload({ id: 'u0', path: '/', create: create(3) })).rejects.toThrow();
    await vi.waitFor(() => expect(answers).toHaveLength(8));

    const failure = (httpStatus: number) => ({ ok: false, failure: { httpStatus } }) as const;
    uploader.cancel('u8');
    // u8 was still waiting for a place, so it ends with status 0 and the service never hears of
    // it.
    expect(await uploads[8]).toEqual(failure(0));
    answers[0]!(failure(429));
    answers[1]!(failure(429));
    // Two places came free, and u9 and u10 took them: eight calls plus two make ten, with none for
    // u8.
    await vi.waitFor(() => expect(answers).toHaveLength(10));
    uploader.cancelAll();
    // The first two promises are settled already, so a second answer changes nothing: u0 keeps
    // 429. u9 and u10 report the service's 500 although they were cancelled, since a failed
    // creation is returned before the signal is looked at.
    for (const answer of answers) answer(failure(500));
    expect(await Promise.all([uploads[0], uploads[9], uploads[10]])).toEqual(
      [429, 500, 500].map(failure),
    );
  });
});
