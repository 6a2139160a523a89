import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createAppServices } from '#app/createAppServices.ts';
import type { ShellFacts } from '#app/feature.ts';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { onboardingFeature } from './index.ts';

const { ShellProvider, ShellInner } = onboardingFeature as Required<typeof onboardingFeature>;
const DONE_KEY = 'onboarding.done.u1';

beforeEach(() => void initI18n({ initial: 'en' }));

/** Starts the desktop app for a user whose plan is in this state, or can't be asked for. */
async function open(plan: string | Error, { isClient = true, marks = {} } = {}) {
  const asked: string[] = [];
  const answer = (operation: string) => () => {
    asked.push(operation);
    if (plan instanceof Error) throw plan;
    return { plus: { state: plan, runnable: false } };
  };
  const { services } = startFakeSessionApp({
    answers: Object.fromEntries(
      ['billing.GetSubscription', 'billing.ListPlans'].map((name) => [name, answer(name)]),
    ),
  });
  const storage = createFakeStorage({ prefs: marks });
  const platform = fakePlatform({ storage });
  platform.caps = { ...platform.caps, isClient };
  const toast = vi.fn();
  render(
    <SidebarStage app={createAppServices(services, platform)} toast={toast}>
      <ShellProvider>
        <ShellInner shell={{} as ShellFacts}>
          <textarea data-kb="composer" aria-label="Message" />
        </ShellInner>
      </ShellProvider>
    </SidebarStage>,
  );
  await act(async () => {});
  return { asked, toast, isDone: () => storage.dump('prefs')[DONE_KEY] };
}

it.each([['none'], ['expired'], [new Error('Offline')]])(
  'welcomes a new user whose plan is %s, and leads to where the first task is written',
  async (plan) => {
    const { toast, isDone } = await open(plan);
    const explore = await screen.findByRole('button', { name: 'Explore first' });
    // Nothing behind it can be reached.
    const composer = screen.getByRole('textbox', { name: 'Message' });
    composer.focus();
    expect(document.activeElement).not.toBe(composer);
    expect(isDone()).toBeUndefined();

    await userEvent.click(explore);
    expect(screen.queryByRole('dialog')).toBeNull();
    expect(document.activeElement).toBe(composer);
    expect(toast.mock.calls).toEqual([['Welcome to Tolvenar Cloud Agent']]);
    expect(isDone()).toBe(true);
  },
);

it.each(['pending', 'active', 'past_due', 'canceled_pending'])(
  'asks nothing of a user whose plan is %s',
  async (plan) => {
    const { toast, isDone } = await open(plan);
    await waitFor(() => expect(isDone()).toBe(true));
    screen.getByRole('textbox', { name: 'Message' });
    expect(toast).not.toHaveBeenCalled();
  },
);

it('loads nothing for whoever has been through it, and in a browser', async () => {
  expect((await open('none', { marks: { [DONE_KEY]: true } })).asked).toEqual([]);
  expect((await open('none', { isClient: false })).asked).toEqual([]);
  expect(screen.queryByRole('dialog')).toBeNull();
});
