/*
 * Runs the preferences store against a real file in a temporary folder made anew for each test.
 * The cases cover which stored values are taken over, how a change joins what is stored, and what
 * remains when writing fails. Spies stand in for the change listener and the log.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createSystemPrefs } from './systemPrefs.ts';

let folder: string;
let file: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-prefs-'));
  file = path.join(folder, 'system-prefs.json');
});
afterEach(() => rm(folder, { recursive: true }));

const defaults = {
  keepInMenuBar: true,
  defaultRunLocation: 'auto',
  autoCheckUpdates: true,
  autoDownloadUpdates: true,
};

function openPrefs() {
  const onChange = vi.fn();
  const log = vi.fn();
  return { prefs: createSystemPrefs({ file, onChange, log }), onChange, log };
}

// Values are judged one by one: "local" and "no" fall back to their defaults and `x` is dropped,
// while the valid `false` beside them is kept. With no text there is no file at all.
it.each([
  { text: undefined, stored: {} },
  { text: '[true]', stored: {} },
  {
    text: '{"defaultRunLocation":"local","keepInMenuBar":"no","autoCheckUpdates":false,"x":1}',
    stored: { autoCheckUpdates: false },
  },
])('takes from the file $text what it can use', async ({ text, stored }) => {
  if (text) await writeFile(file, text);
  const { prefs, onChange } = openPrefs();
  await prefs.load();
  expect(prefs.get()).toEqual({ ...defaults, ...stored });
  expect(onChange).not.toHaveBeenCalled();
});

it('applies a change on top of what is stored, even before anybody has loaded it', async () => {
  await writeFile(file, '{"defaultRunLocation":"cloud"}');
  const { prefs, onChange } = openPrefs();
  const changed = { ...defaults, defaultRunLocation: 'cloud', keepInMenuBar: false };

  expect(await prefs.set({ keepInMenuBar: false })).toEqual(changed);
  // The same change again alters nothing, so the listener below has still heard of one change
  // only.
  expect(await prefs.set({ keepInMenuBar: false })).toEqual(changed);

  expect(onChange.mock.calls).toEqual([[changed]]);
  expect(prefs.keepInMenuBar()).toBe(false);
  expect(await readFile(file, 'utf8')).toBe(
    '{"keepInMenuBar":false,"defaultRunLocation":"cloud","autoCheckUpdates":true,"autoDownloadUpdates":true}\n',
  );
});

it('keeps a change for the run when it can’t be written', async () => {
  // A folder in the place of the file makes the write fail.
  await mkdir(file);
  const { prefs, log } = openPrefs();
  await prefs.set({ autoCheckUpdates: false });
  expect(prefs.get().autoCheckUpdates).toBe(false);
  expect(log).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^\[system-prefs\] 保存失败（本次已生效，下次启动恢复原设置）：\S/),
  );
});
