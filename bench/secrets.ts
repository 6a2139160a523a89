/*
 * Times the hider on about a megabyte of output, passed in pieces of 64 KiB. Each round makes its
 * own hider, and preparing the secrets counts as well.
 */
import { createHider } from '@qd/contracts/hiddenValues.ts';
import { type Figure, figures } from './figure.ts';
import { SECRETS_LIMITS } from './limits.ts';

const ROUNDS = 20;
const PIECE = 64 * 1024;
const LINE = '  "start": "NODE_ENV=production node server.js", // see docs/start.md\n';

/** What a command prints while it has many secrets, one of them a file of keys. */
export default async function measureSecrets(): Promise<Figure[]> {
  // The count is rounded down, so this stays just below 1 MiB: 16 pieces, the last one shorter.
  const output = LINE.repeat(2 ** 20 / LINE.length);
  // One secret of many lines: 103,999 characters with the line breaks.
  const keys = Array.from({ length: 1_600 }, () => randomText(64)).join('\n');
  const secrets = [keys, ...Array.from({ length: 49 }, () => randomText(40))];
  const hide = Array.from({ length: ROUNDS }, () => {
    const startedMs = performance.now();
    const hider = createHider(secrets);
    for (let at = 0; at < output.length; at += PIECE) hider.push(output.slice(at, at + PIECE));
    hider.flush();
    return performance.now() - startedMs;
  });
  return figures('50 secrets, one of 100 KB', SECRETS_LIMITS, { hide });
}

function randomText(length: number): string {
  const bytes = crypto.getRandomValues(new Uint8Array(length));
  // Base64 is longer than its bytes: 40 give 56 characters, cut to 40, which also drops the
  // padding.
  return Buffer.from(bytes).toString('base64').slice(0, length);
}
