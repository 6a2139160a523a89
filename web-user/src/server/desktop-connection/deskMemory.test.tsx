import { expect, it, onTestFinished } from 'vitest';
import { createDeskMemory, keepGrantsOverReload } from './deskMemory.ts';

/** What a page knows that is loaded now. */
function loadPage() {
  const memory = createDeskMemory();
  onTestFinished(keepGrantsOverReload(memory));
  return memory.epochs;
}

it('hands control on to the page that takes its place, and to no copy of its window', () => {
  loadPage().set('w1', 7);
  expect(loadPage()).toEqual(new Map());
  window.dispatchEvent(new Event('pagehide'));
  expect(loadPage()).toEqual(new Map([['w1', 7]]));
  expect(loadPage()).toEqual(new Map());
});
