/*
 * Runs the device id store on real files and the legacy reader on a mocked tool. Each test gets a
 * fresh temporary folder, so ids and markers don't carry over. A second store on the same folder
 * plays the next run of the app.
 */
import { mkdir, mkdtemp, readFile, rm, rmdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDeviceIdStore, createLegacyDeviceIdReader } from './deviceId.ts';

const ownId = '11111111-1111-4111-8111-111111111111';
const legacyId = '22222222-2222-4222-8222-222222222222';

let dir: string;
let file: string;
beforeEach(async () => {
  dir = await mkdtemp(path.join(tmpdir(), 'qd-device-'));
  file = path.join(dir, 'device-id');
});
afterEach(() => rm(dir, { recursive: true }));

it('makes an id once and keeps it', async () => {
  const first = createDeviceIdStore({ dir });
  // Both calls start before an id is known; the second has to take the first one's result instead
  // of making another id.
  const [id, same] = await Promise.all([first.get(), first.get()]);
  expect(id).toMatch(/^[0-9a-f-]{36}$/);
  expect([same, await createDeviceIdStore({ dir }).get()]).toEqual([id, id]);
  expect(await readFile(file, 'utf8')).toBe(`${id}\n`);
});

// In the last row only the first 4 becomes an A. The length stays 36, but the pattern takes
// lower-case hex digits only.
it.each([
  { own: undefined, found: legacyId, kept: legacyId, why: 'the former app’s id on a first run' },
  { own: ownId, found: legacyId, kept: ownId, why: 'an id of its own' },
  { own: undefined, found: null, kept: 'new', why: 'a new id where there is none' },
  { own: ownId.replace('4', 'A'), found: null, kept: 'new', why: 'nothing that is no id' },
])('keeps $why, and looks for the former app once', async ({ own, found, kept }) => {
  if (own !== undefined) await writeFile(file, own);
  const readLegacy = vi.fn(async () => found);
  const store = createDeviceIdStore({ dir, readLegacy, newId: () => 'new' });
  expect(await store.get()).toBe(kept);

  // The marker file outlives the store, so a new one doesn't ask again, even where nothing was
  // found.
  readLegacy.mockClear();
  await createDeviceIdStore({ dir, readLegacy }).get();
  expect(readLegacy).not.toHaveBeenCalled();
});

it('never replaces an id that it can’t read just now', async () => {
  // A folder in the file's place makes reading fail with something other than ENOENT. Nothing is
  // cached on failure, so the same store succeeds later.
  await mkdir(file);
  const store = createDeviceIdStore({ dir });
  await expect(store.get()).rejects.toThrow();
  await rmdir(file);
  await writeFile(file, ownId);
  expect(await store.get()).toBe(ownId);
});

it('stays with the new id when a reset meets a first reading', async () => {
  // Held open so that the reset is requested while the first reading still waits.
  const legacy = Promise.withResolvers<string>();
  const store = createDeviceIdStore({ dir, readLegacy: () => legacy.promise, newId: () => ownId });
  const reading = store.get();
  const reset = store.reset();
  legacy.resolve(legacyId);

  expect([await reading, await reset, await store.get()]).toEqual([legacyId, ownId, ownId]);
  expect(await readFile(file, 'utf8')).toBe(`${ownId}\n`);
});

it('reads the former app’s database without changing it', async () => {
  const run = vi.fn(async () => `${legacyId}\n`);
  // In a URI, # would start a fragment, ? a query and % an escape, so the path must have them
  // encoded.
  const read = createLegacyDeviceIdReader({ dbPath: '/a#b/100%?.sqlite', run });
  expect(await read()).toBe(legacyId);
  expect(run).toHaveBeenCalledWith(
    '/usr/bin/sqlite3',
    ['-readonly', 'file:/a%23b/100%25%3F.sqlite?mode=ro', expect.stringContaining('device_id')],
    expect.anything(),
  );

  run.mockResolvedValueOnce('');
  expect(await read()).toBeNull();
  run.mockRejectedValueOnce(new Error('no such tool'));
  expect(await read()).toBeNull();
});
