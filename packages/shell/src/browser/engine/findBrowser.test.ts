import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { findBrowser } from './findBrowser.ts';

it.runIf(process.platform === 'linux')(
  'takes a program, and a snap only where there is none else',
  () => {
    const folder = mkdtempSync(path.join(tmpdir(), 'qd-browsers-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const install = (name: string, script: string): string => {
      const program = path.join(folder, name);
      writeFileSync(program, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
      return program;
    };
    mkdirSync(path.join(folder, 'chromium'));
    const snap = install('chromium-browser', 'exec /snap/bin/chromium "$@"');
    expect(findBrowser({ PATH: folder })).toBe(snap);
    const chrome = install('google-chrome', 'exec /opt/google/chrome/chrome "$@"');
    expect(findBrowser({ PATH: folder })).toBe(chrome);
  },
);
