/*
 * Runs the card in a real browser page against a session app whose service calls are answered by
 * name. `showCard` builds the providers the card needs, merges a test's own answers over the
 * defaults and hands back a counter of snapshot requests. Tests about polling switch to fake
 * timers before they call it, because the first request and its follow-up timer start while the
 * card mounts. From there they move the clock by hand and compare the counter with the delays.
 */
import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, render, screen } from '@testing-library/react';
import { page, userEvent } from 'vitest/browser';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { setLanguage } from '#kit/text/language.ts';
import { DesktopServerProvider, type DesktopServer } from '../desktop-connection/index.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { DesktopCard } from './DesktopCard.tsx';

// Vitest runs the returned function after each test, so the language and the real clock come back
// even when a test fails halfway.
beforeEach(async () => {
  setLanguage('en');
  await page.viewport(1280, 800);
  return () => {
    setLanguage('zh');
    vi.useRealTimers();
  };
});

const server: DesktopServer = {
  ...{ workspaceId: 'w1', region: 'sg', hasEnv: true, ready: true },
  ...{ requireVm: () => true, openSession: () => {}, manage: () => {} },
};

async function showCard(
  answers: Record<string, () => unknown>,
  status: Partial<DesktopStatus> = {},
  blocked?: string,
) {
  // A test's own answers are spread last and so replace a default of the same name. `status`
  // merely adds to the default desktop status.
  const { app, services, bodiesOf } = startFakeSessionApp({
    answers: {
      'preview.GetDesktopStatus': () => ({ state: 'ready', ...status }),
      'preview.OpenDesktop': () => ({ url: 'about:blank' }),
      ...answers,
    },
  });
  render(
    <PlatformProvider platform={app.platform}>
      <AppServicesProvider value={app}>
        <ServicesProvider services={services}>
          <DesktopServerProvider value={server}>
            <DesktopCard blocked={blocked}>A server</DesktopCard>
          </DesktopServerProvider>
        </ServicesProvider>
      </AppServicesProvider>
    </PlatformProvider>,
  );
  // Lets the promises started by mounting settle inside `act`, so the first answers have reached
  // the state before a test looks at the card.
  await act(async () => undefined);
  return { askedCount: () => bodiesOf('preview.GetDesktopSnapshot').length };
}

const starting = (retryAfter?: number) =>
  new ApiError('UPSTREAM_UNAVAILABLE', '', 503, undefined, retryAfter);
const preview = () => screen.getByRole('button', { name: /^Desktop preview/ });
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it('keeps the picture while the desktop starts again, and asks when the service says', async () => {
  vi.useFakeTimers();
  // The first request gets a picture and the second a 503 that asks for 10 seconds of patience.
  // Once the list is empty, a 503 without a delay is thrown.
  const replies = [{ content_type: 'image/png', image_base64: 'AAAA' }, starting(10)];
  const { askedCount } = await showCard({
    'preview.GetDesktopSnapshot'() {
      const reply = replies.shift();
      if (reply instanceof Error || !reply) throw reply ?? starting();
      return reply;
    },
  });
  // Requests so far: one at 0 ms and one at 15,000 ms, the usual poll. The failed second one must
  // leave the first picture in place.
  await wait(15_000);
  expect(askedCount()).toBe(2);
  expect(preview().querySelector('img')?.src).toBe('data:image/png;base64,AAAA');
  // One millisecond short of the 10 seconds the service asked for. The next step reaches 25,000 ms
  // in all, when the third request is due.
  await wait(9_999);
  expect(askedCount()).toBe(2);
  await wait(1);
  expect(askedCount()).toBe(3);
});

it('asks a server without a desktop no more, and says what comes of it', async () => {
  vi.useFakeTimers();
  const details = { reason: 'runtime_outdated' };
  const { askedCount } = await showCard({
    'preview.GetDesktopSnapshot'() {
      throw new ApiError('ENV_NOT_READY', '', 409, { code: 'ENV_NOT_READY', details });
    },
  });
  // Long enough for four more polls at 15 seconds each, so a count of 1 shows that polling has
  // ended.
  await wait(60_000);
  expect(askedCount()).toBe(1);
  screen.getByText(/^This cloud server doesn’t support the desktop yet/);
  expect(screen.getByRole('button', { name: 'Open desktop' }).ariaDisabled).toBe('true');
});

it('can’t be opened while the server is being set up', async () => {
  const noPicture = () => {
    throw starting();
  };
  await showCard({ 'preview.GetDesktopSnapshot': noPicture }, {}, 'Wait a moment');
  // The reason passed as `blocked` goes into the tip. The button itself shows the general label.
  expect(preview().textContent).toBe('Setting up');
  // `force` skips the wait for an enabled button, which would otherwise never end here.
  await userEvent.click(preview(), { force: true });
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('asks before control is taken from an agent, and Escape closes the question alone', async () => {
  // A controller without `self` stands for somebody other than this window.
  const agent = {
    running_tasks: 1,
    running_task_list: [{ session_id: 's1', title: 'Online ordering' }],
    controller: {},
  };
  await showCard({}, agent);
  await userEvent.click(screen.getByRole('button', { name: 'Open desktop' }));
  const full = await screen.findByRole('dialog', { name: 'Cloud server full screen' });
  expect(document.activeElement?.textContent).toBe('Exit full screen');

  await userEvent.click(await screen.findByRole('button', { name: 'Take control' }));
  screen.getByText('Online ordering');
  // The first Escape must reach the question alone. The full view beneath it stays in the document
  // until the second one.
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByText('Online ordering')).toBeNull();
  expect(full.isConnected).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(full.isConnected).toBe(false);
});
