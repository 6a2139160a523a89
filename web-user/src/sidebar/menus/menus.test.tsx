/*
 * Drives the sidebar's menu and hover cards in a browser page against faked answers. One test
 * picks arrangements and compares what was sent with the toasts shown; the other moves the pointer
 * between titles and card and reads the card's text.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { chat } from '#testing/fakeSidebar.ts';
import { openSidebar } from '#testing/openSidebar.tsx';

beforeEach(async () => {
  // Buttons, menu entries and toasts are looked up by their English texts.
  initI18n({ initial: 'en' });
  // Hover cards need the wide layout.
  await page.viewport(1200, 800);
});

it('arranges the list, and says when that isn’t kept', async () => {
  const sent = vi.fn((_changes: object): unknown => ({}));
  const { toast } = await openSidebar({
    sessions: [chat('s1', 1)],
    answers: {
      'workspace.GetSidebarPrefs': () => ({ workspace_id: 'w1' }),
      'workspace.UpdateSidebarPrefs': sent,
    },
  });
  // The button and the submenu inside its menu share one name, hence the two similar clicks. The
  // async `act` lets the promises behind the pick settle before anything is compared.
  const choose = async (name: string) => {
    fireEvent.click(screen.getByRole('button', { name: 'Organize sidebar' }));
    fireEvent.click(screen.getByRole('menuitem', { name: 'Organize sidebar' }));
    await act(async () => void fireEvent.click(screen.getByRole('menuitemradio', { name })));
  };
  // The faked preferences name no arrangement, which counts as by project, so this pick changes
  // nothing.
  await choose('By project');
  expect([sent.mock.calls, toast.mock.calls]).toEqual([[], []]);

  // Fails the next call only.
  sent.mockRejectedValueOnce(new Error('Down'));
  await choose('In one list');
  expect(sent.mock.lastCall?.[0]).toMatchObject({ org: 'flat' });
  // The first toast comes before the answer, so a failure adds a second one instead of replacing
  // it.
  expect(toast.mock.calls.map(([text]) => text as string)).toEqual([
    'Sidebar now shows one list',
    'Failed: Organize sidebar',
  ]);
});

it('tells more about the chat under the pointer, and stays while the pointer is on the card', async () => {
  await openSidebar({
    sessions: [chat('s1', 2, { title: 'Tea shop' }), chat('s2', 1, { title: 'Trails' })],
  });
  const card = () => screen.queryByRole('tooltip')?.textContent;
  await userEvent.hover(screen.getByRole('button', { name: 'Tea shop' }));
  await vi.waitFor(() => expect(card()).toMatch(/^Tea shop.*HarborCreated in cloudDone$/));
  await userEvent.hover(screen.getByRole('tooltip'));
  // Longer than the 140 ms after which a card goes, so a countdown that wasn't stopped would show.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(card()).toMatch(/^Tea shop/);

  await userEvent.hover(screen.getByRole('button', { name: 'Trails' }));
  await vi.waitFor(() => expect(card()).toMatch(/^Trails/));
  // A press hides the card at once, so there is nothing to wait for.
  fireEvent.pointerDown(screen.getByRole('button', { name: 'Trails' }));
  expect(card()).toBeUndefined();
});
