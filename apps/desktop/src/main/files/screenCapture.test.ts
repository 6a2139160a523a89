/*
 * Checks the capture function with a fake shell, a mocked question and a real temporary folder. On
 * macOS the tests replace the tool runner and steer the result through its outcome and the file it
 * writes; for other systems they set the picture that the fake system hands out. The macOS tests
 * also list the temporary folder at the end, since a capture has to remove its own subfolder
 * however it ends.
 */
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { RunTool } from '../system/runTool.ts';
import { createScreenCapture } from './screenCapture.ts';

let temp: string;

beforeEach(async () => {
  temp = await mkdtemp(path.join(tmpdir(), 'qd-screen-'));
});

afterEach(() => rm(temp, { recursive: true }));

function setUp(platform: NodeJS.Platform, run?: RunTool) {
  const { system } = createFakeShell();
  const confirm = vi.fn(async () => true);
  const options = { system, mainWindow: () => null, confirm, temp, platform, run };
  return { system, confirm, capture: createScreenCapture(options) };
}

describe('on macOS', () => {
  // A numeric code means that the tool ran and ended by itself, `killed` that the time limit ended
  // it; both count as the user giving up. ENOENT is a string without `killed`, so it counts as a
  // failure.
  const fail = (error: object) => async () => {
    throw Object.assign(new Error('screencapture'), error);
  };

  it.each([
    { ending: 'the user pressed Escape', run: fail({ code: 1 }), reason: 'cancelled' },
    { ending: 'nothing was selected', run: async () => '', reason: 'cancelled' },
    { ending: 'time ran out', run: fail({ code: null, killed: true }), reason: 'cancelled' },
    { ending: 'the tool is missing', run: fail({ code: 'ENOENT' }), reason: 'failed' },
  ])('says $reason when $ending', async ({ run, reason }) => {
    const { capture } = setUp('darwin', run);
    expect(await capture()).toEqual({ ok: false, reason });
    expect(await readdir(temp)).toEqual([]);
  });

  it('gives what the user selects, one selection at a time', async () => {
    const { capture } = setUp('darwin', async (_tool, args) => {
      // The target file is the last argument; the capture reads the picture from there, not from
      // the tool's output.
      await writeFile(args.at(-1)!, 'png');
      return '';
    });
    // The first call sets its flag before it waits for anything, so the second is turned away at
    // once. The third call below proves that the flag is cleared again.
    const [first, second] = await Promise.all([capture(), capture()]);
    expect(first).toEqual({ ok: true, data: Buffer.from('png'), type: 'image/png' });
    expect(second).toEqual({ ok: false, reason: 'cancelled' });
    expect(await capture()).toMatchObject({ ok: true });
    expect(await readdir(temp)).toEqual([]);
  });
});

it('gives the display elsewhere, as a JPEG when that makes a large picture smaller', async () => {
  const { system, capture } = setUp('linux');
  expect(await capture()).toEqual({ ok: false, reason: 'failed' });
  system.screen = new Uint8Array(5 * 1024 * 1024);
  expect(await capture()).toMatchObject({ type: 'image/png' });
  // Exactly 5 MiB stays a PNG; one byte more makes the capture try a JPEG.
  system.screen = new Uint8Array(5 * 1024 * 1024 + 1);
  expect(await capture()).toMatchObject({ type: 'image/jpeg' });
  // A JPEG as long as the PNG saves nothing, so the PNG is kept.
  system.toJpeg = async (png) => png;
  expect(await capture()).toMatchObject({ type: 'image/png' });
});

it('takes no picture of the display without the user’s word', async () => {
  const { system, confirm, capture } = setUp('linux');
  system.screen = new Uint8Array(1);
  confirm.mockResolvedValueOnce(false);
  expect(await capture()).toEqual({ ok: false, reason: 'cancelled' });
  expect(await capture()).toMatchObject({ ok: true });
});
