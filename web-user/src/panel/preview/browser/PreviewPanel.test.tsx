/*
 * Drives the whole panel through its visible controls and checks the outcome in the preview store
 * as well as on the page. Each test opens its tabs in the store before it renders, because the
 * panel reads them from there under the session s1. Covered are the address field, opening the
 * same page again, and full screen with its keyboard handling.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '../../../testing/fakePlatform.ts';
import { previewStore } from '../model/index.ts';
import { PreviewPanel } from './PreviewPanel.tsx';

initI18n({ initial: 'en' });

beforeEach(() => {
  // The store lives outside the components, so tabs of one test would otherwise still be there in
  // the next.
  previewStore.reset();
  localStorage.clear();
});

function show() {
  const onClose = vi.fn();
  // This promise never settles, so no test gets as far as a site that has been opened.
  const access = { openSite: () => new Promise<string>(() => {}), direct: false };
  const panel = (active: boolean) => (
    <PlatformProvider platform={fakePlatform()}>
      <div>
        <main title="Chat" />
        <PreviewPanel
          {...access}
          sessionId="s1"
          active={active}
          openInBrowser={() => {}}
          onClose={onClose}
          onFullScreen={() => {}}
        />
      </div>
    </PlatformProvider>
  );
  const { rerender } = render(panel(true));
  // Renders the same tree again, so the panel keeps its state and only the change of active takes
  // effect.
  return { onClose, setActive: (active: boolean) => rerender(panel(active)) };
}

const pv = () => previewStore.get('s1').pv;
const address = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Address' });
const press = (key: string, element: Element = document.body) =>
  fireEvent.keyDown(element, { key });

it('leads the tab where the user types, and says what is no address', () => {
  previewStore.open('s1', 'http://localhost:3000/a');
  show();
  fireEvent.change(address(), { target: { value: 'ftp://x' } });
  press('Enter', address());
  screen.getByRole('alert');
  expect(address().matches('[aria-invalid="true"]')).toBe(true);
  press('Escape', address());
  expect([screen.queryByRole('alert'), address().value]).toEqual([null, 'localhost:3000/a']);

  fireEvent.change(address(), { target: { value: '5173' } });
  press('Enter', address());
  expect([pv().tabs.length, pv().cur, address().value]).toEqual([
    1,
    'http://localhost:5173/',
    'localhost:5173',
  ]);
});

it('opens the very page again that the field shows', () => {
  const url = 'http://example.com/docs/';
  previewStore.open('s1', url);
  show();
  // The field leaves out the last slash, yet cur must keep it; the load count going up by one
  // shows that the page was opened again.
  const { load } = pv().tabs[0]!;
  press('Enter', address());
  expect(pv().tabs).toMatchObject([{ cur: url, load: load + 1 }]);
});

it('covers the whole window until Escape, with its tabs in reach of the keyboard', () => {
  for (const port of [3000, 4000, 5000]) previewStore.open('s1', `http://localhost:${port}/`);
  const { onClose, setActive } = show();
  const enter = () => {
    fireEvent.click(screen.getByRole('button', { name: 'More' }));
    fireEvent.click(screen.getByRole('menuitem', { name: 'Full-screen preview' }));
  };
  const isAlone = () => screen.getByTitle('Chat').hasAttribute('inert');
  enter();
  expect(isAlone()).toBe(true);
  // This tab is the last of three, so the step to the right wraps round to the first.
  press('ArrowRight', screen.getByRole('tab', { name: 'localhost:5000' }));
  expect(document.activeElement).toBe(screen.getByRole('tab', { name: 'localhost:3000' }));
  press('Escape');
  expect([isAlone(), screen.queryByRole('tablist')]).toEqual([false, null]);

  enter();
  // Closing has to move the focus on to the next selected tab each time, and onClose may come only
  // with the last one.
  for (const left of [2, 1, 0]) {
    press('Delete', screen.getByRole('tab', { selected: true }));
    expect([pv().tabs.length, onClose.mock.calls.length]).toEqual([left, left === 0 ? 1 : 0]);
  }
  setActive(false);
  setActive(true);
  expect(isAlone()).toBe(false);
});
