import { cleanup, configure } from '@testing-library/react';
import { afterEach } from 'vitest';
import { commands } from 'vitest/browser';

declare module 'vitest/browser' {
  interface BrowserCommands {
    parkPointer: () => Promise<void>;
  }
}

// Waits end as soon as what they wait for is there; on a busy machine that may take its time.
configure({ asyncUtilTimeout: 5_000 });

let hasPointer = false;
window.addEventListener('pointerover', ({ isTrusted }) => (hasPointer ||= isTrusted), true);

afterEach(async () => {
  cleanup();
  if (!hasPointer) return;
  await commands.parkPointer();
  hasPointer = false;
});
