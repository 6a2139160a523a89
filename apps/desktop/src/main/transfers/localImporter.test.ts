/*
 * Runs the importer on a real folder, with a fake helper program that writes small copies and a
 * local store that receives them. The tests follow a copy from staging to removal and check the
 * ways it can end early: a wrong answer from the program, a path elsewhere, a sign-out. Most look
 * at what is left in the folder as well as at the result, because a copy must not outlast its use.
 */
import { createHash } from 'node:crypto';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { describe, expect, it } from 'vitest';
import type { HelperParams } from '../localServices.ts';
import { startStore, useTransferFolder } from '../testing/transfers.ts';
import { createLocalImporter } from './localImporter.ts';

const { at, start } = useTransferFolder();

describe('a session of another tool', () => {
  // Just its form counts here: the importer tests for 64 lowercase hex digits.
  const digest = createHash('sha256').digest('hex');

  /** The program writes copies with this content, and says this of them. */
  async function startImporter(answer: HelperParams = {}) {
    const context = await start();
    let count = 0;
    context.helperRequest.mockImplementation(async (_method, params) => {
      count += 1;
      // The running number keeps copies apart, and tells the tests which of them is left.
      const file = path.join(String(params!.out_dir), `copy${count}`);
      await writeFile(file, 'lines');
      // `answer` comes last, so a test can falsify single fields; 5 is the true size of 'lines'.
      return { path: file, byte_size: 5, sha256: digest, redact_hits: 2, ...answer };
    });
    const importer = createLocalImporter(context.deps);
    const left = () => readdir(at('data/local-imports'));
    return { ...context, importer, left };
  }

  it('is staged, uploaded once, and gone', async () => {
    let body = '';
    const upload_url = await startStore(async (request, response) => {
      body = `${request.headers['content-type']} ${await text(request)}`;
      response.end();
    });
    await mkdir(at('data/local-imports/old'), { recursive: true });
    const { importer, kelvanePost, left } = await startImporter();
    // Deliberately not awaited: `prepare` must itself wait for the sweep, or its new copy could be
    // swept away along with 'old'.
    void importer.sweep();
    const staged = await importer.prepare('s1');
    expect(staged).toMatchObject({ byteSize: 5, sha256: digest, redactHits: 2 });
    expect(await left()).toEqual(['copy1']);

    kelvanePost.mockResolvedValue({ ok: true, data: { import_id: 'imp_1', upload_url } });
    // The first call marks the entry before it awaits anything, so the second finds the token in
    // use. Its refusal must not drop the copy that the first is sending.
    const uploads = [importer.upload(staged.token, 'o1'), importer.upload(staged.token)];
    await expect(uploads[1]).rejects.toThrow(/^NOT_FOUND: /);
    expect(await uploads[0]).toEqual({ ok: true, status: 200, importId: 'imp_1' });
    expect(body).toBe('application/x-ndjson lines');
    // One call for two attempts. The program named no original id, so the caller's 'o1' is used.
    expect(kelvanePost.mock.calls).toEqual([
      [
        'session.CreateSessionImport',
        {
          format: 'claude_jsonl',
          source: 'claude_code_local',
          byte_size: 5,
          sha256: digest,
          original_session_id: 'o1',
        },
      ],
    ]);
    expect(await left()).toEqual([]);
  });

  // Each case breaks one condition: 6 bytes claimed for 5, capitals in the digest, and a packed
  // copy whose answer lacks the format 'cshare'.
  it.each([
    { why: 'the size', answer: { byte_size: 6 }, method: 'prepare' },
    { why: 'the digest', answer: { sha256: digest.toUpperCase() }, method: 'prepare' },
    { why: 'the format', answer: {}, method: 'pack' },
  ] as const)('is thrown away when $why is wrong', async ({ answer, method }) => {
    const { importer, left } = await startImporter(answer);
    await expect(importer[method]('s1')).rejects.toThrow(/^HELPER_ERROR: /);
    expect(await left()).toEqual([]);
  });

  it('must lie in the app’s own folder', async () => {
    // The size fits the file, so its place is what fails it. A file outside the folder must also
    // survive the refusal, which the last line checks.
    const { importer } = await startImporter({ path: at('shown/a.txt'), byte_size: 3 });
    await expect(importer.prepare('s1')).rejects.toThrow(/^HELPER_ERROR: /);
    expect(await readdir(at('shown'))).toEqual(['a.txt']);
  });

  it('leaves nothing for the next user, even when its copy comes after the sign-out', async () => {
    const { importer, left } = await startImporter();
    const { token } = await importer.prepare('s1');
    // Not awaited, so the discard falls between the start of this staging and the arrival of its
    // copy.
    const late = importer.prepare('s2');
    await importer.discardAll();
    await expect(late).rejects.toThrow(/^NOT_FOUND: /);
    await expect(importer.upload(token)).rejects.toThrow(/^NOT_FOUND: /);
    expect(await left()).toEqual([]);
  });

  it('waits with at most seven others', async () => {
    const { importer, kelvanePost } = await startImporter();
    // All eight count from the moment they are called, before a single copy exists, so the ninth
    // is refused at once.
    const staging = Array.from({ length: 8 }, () => importer.prepare('s1'));
    await expect(importer.prepare('s1')).rejects.toThrow(/^BUSY: /);
    const [first] = await Promise.all(staging);
    kelvanePost.mockResolvedValue({ ok: true, data: { import_id: 'imp_1' } });
    const answer = await importer.upload(first!.token);
    // The service gave no address, which counts as a 500. The failed upload still uses up its
    // copy, and that frees the place for the last `prepare`.
    expect(answer).toEqual({ ok: false, failure: { httpStatus: 500 } });
    await importer.prepare('s1');
  });
});
