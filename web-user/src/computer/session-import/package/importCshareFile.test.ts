/*
 * Tests the import of a package from check to outcome, with no network and no real waiting. The
 * helper run plays the service: it accepts the new import, then gives the listed answers one by
 * one to the questions that follow, while a made-up clock moves only when the code sleeps. Tests
 * compare the outcome, the order of the questions and the minutes gone by on that clock. The
 * tables at the end cover the wording of failures and the limits of the file check.
 */
import type { SessionImport } from '@qd/contracts/sessionImport.ts';
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { initI18n, translate } from '#kit/text/language.ts';
import { checkCshareFile, importCshareFile, type ImportCshareOptions } from './importCshareFile.ts';

const file = new File(['tea'], 'Tea.CSHARE');
const done: Partial<SessionImport> = { status: 'succeeded', session_id: 's1', message_count: 3 };
const processing = { status: 'processing' };
const refused = (reason: string, details = {}) => ({ details: { reason, ...details } });

beforeEach(() => void initI18n({ initial: 'en' }));

/** A service that gives the answers in turn, errors included, after it has taken the file. */
async function run(answers: readonly unknown[], options: Partial<ImportCshareOptions> = {}) {
  // Copied, since shift would empty the caller's array.
  const left = [...answers];
  const asked: string[] = [];
  let clock = 0;
  const call = vi.fn(async (operation: string, _params: object) => {
    if (operation === 'session.CreateSessionImport') return { import_id: 'i1', upload_url: 'u' };
    asked.push(operation.replace('SessionImport', ''));
    // The last answer is never used up: with [processing, lost] the first question gets processing
    // and all later ones fail.
    const answer = left.length > 1 ? left.shift() : left[0];
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const outcome = await importCshareFile(file, {
    call: call as unknown as ImportCshareOptions['call'],
    put: async () => 200,
    now: () => clock,
    async sleep(ms) {
      clock += ms;
    },
    ...options,
  });
  // The request is the second argument of the first call, which creates the import. The minutes
  // count on the helper's own clock, so they stay 0 where a test brings its own now and sleep.
  return { outcome, asked, created: call.mock.calls[0]?.[1], minutes: clock / 60_000 };
}

it('hands the file over with its size and digest, and follows it until it is a chat', async () => {
  const stages: string[] = [];
  const { outcome, asked, created } = await run([processing, processing, done], {
    onStage: (stage) => stages.push(stage),
  });
  expect(outcome).toEqual({ ok: true, sessionId: 's1', messageCount: 3 });
  expect(asked).toEqual(['session.Commit', 'session.Get', 'session.Get']);
  expect(stages).toEqual(['hashing', 'uploading', 'processing']);
  expect(created).toEqual({
    ...{ format: 'cshare', byte_size: 3 },
    sha256: 'a9f74d1ec36ebdeb2da3f6e5868090cd2a2d20b3dcca7b62f60304b1d3d9ef42',
  });
});

describe('while the service can’t be reached', () => {
  const lost = new NetworkError();

  it('goes on asking, and commits again only what the service hasn’t begun', async () => {
    // The commit and the first look are both lost. The next look finds the upload still pending,
    // so the commit is sent again; its answer is lost too, but the look after it finds the import
    // done.
    const { outcome, asked } = await run([lost, lost, { status: 'pending_upload' }, lost, done]);
    expect(outcome).toMatchObject({ ok: true });
    expect(asked.map((operation) => operation.slice(8))).toEqual([
      ...['Commit', 'Get', 'Get', 'Commit', 'Get'],
    ]);
  });

  it('gives up after ten minutes without an answer', async () => {
    const { outcome, minutes } = await run([processing, lost]);
    expect(outcome).toMatchObject({ text: expect.stringMatching(/^Network error/) });
    // One decimal place allows a difference of less than 0.05 minutes, or three seconds, which
    // leaves room for the pauses between questions.
    expect(minutes).toBeCloseTo(10, 1);
  });

  it('goes on after a sleep of the computer, which has no network for a moment', async () => {
    let clock = 0;
    // The second sleep takes an hour on the clock, far more than the ten minutes allowed without
    // an answer, and still the one lost answer after it must not end the import.
    const sleeps = [1_500, 3_600_000];
    const { outcome } = await run([processing, processing, lost, done], {
      now: () => clock,
      async sleep(ms) {
        clock += sleeps.shift() ?? ms;
      },
    });
    expect(outcome).toMatchObject({ ok: true });
  });
});

it('stops asking when the user has left', async () => {
  const { outcome, asked } = await run([processing], { signal: AbortSignal.abort() });
  expect(outcome).toMatchObject({ text: expect.stringMatching(/^You left the page/) });
  expect(asked).toHaveLength(1);
});

it('doesn’t have the service work on a file that hasn’t arrived', async () => {
  // The service would answer done if asked, so the empty list proves that the failed upload ended
  // the import before the commit.
  const { outcome, asked } = await run([done], { put: async () => 403 });
  expect(outcome).toEqual({ ok: false, text: 'Upload failed (HTTP 403). Import again' });
  expect(asked).toEqual([]);
});

it.each([
  [{ status: 'failed' }, { text: 'Import failed. Try again' }],
  [{ status: 'failed', error: { message: 'Odd' } }, { text: 'Import failed: Odd' }],
  [
    { status: 'failed', error: refused('already_imported', { session_id: 's0' }) },
    { text: 'This session was already imported', sessionId: 's0' },
  ],
  [
    toApiError(409, { code: 'CONFLICT', ...refused('busy') }),
    { text: 'Too many imports right now. Try again later' },
  ],
  [toApiError(403, { code: 'FORBIDDEN', message: 'No' }), { text: 'Import failed: No' }],
  [
    toApiError(429, { code: 'LIMIT_EXCEEDED' }),
    { text: 'You’ve reached today’s limit of 100 imports. Try again tomorrow', quota: true },
  ],
])('says why it failed: %j', async (answer, outcome) => {
  // The first three answers are records of a failed import, the last three are errors that the
  // call throws; both ways must lead to the same kind of outcome.
  expect((await run([answer])).outcome).toMatchObject({ ok: false, ...outcome });
});

it.each([
  ['a.cshare.zip', 1, 'Only .cshare session packages can be imported'],
  ['a.txt', 0, 'Only .cshare session packages can be imported'],
  ['a.cshare', 0, 'The file is empty'],
  ['a.cshare', 52_428_801, 'The file is too large. Session packages can be up to 50 MB'],
  ['A.CShare', 52_428_800, undefined],
])('checks %s of %i bytes', (name, size, text) => {
  // 52,428,800 bytes are exactly 50 MB and pass, one more does not. The empty a.txt shows that the
  // name is judged before the size.
  const fault = checkCshareFile({ name, size });
  expect(fault && translate(fault)).toBe(text);
});
