import { commands } from 'vitest/browser';

declare module 'vitest/browser' {
  interface BrowserCommands {
    parkPointer: () => Promise<void>;
  }
}

/** A new page has it in its corner. */
let hasPointer = true;
window.addEventListener('pointerover', ({ isTrusted }) => (hasPointer ||= isTrusted), true);

/** Takes the pointer out of the page, where it would rest on the next test's elements. */
export async function parkPointer(): Promise<void> {
  if (!hasPointer) return;
  await commands.parkPointer();
  hasPointer = false;
}
