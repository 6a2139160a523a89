import type { SessionState } from '@qd/contracts/session.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import { initI18n, translate } from '#kit/text/language.ts';
import { settingsBack } from './settingsBack.ts';
import { followTrail, settingsExit, type SettingsTrail } from './settingsTrail.ts';

describe('the way out of the settings', () => {
  it.each([
    { steps: ['POP /settings/a'], exit: '/', why: 'the page was opened on the settings' },
    { steps: ['POP /s1?x=1', 'PUSH /settings/a'], exit: -1, why: 'they are one step away' },
    {
      steps: [
        'POP /settings/a',
        'PUSH /settings/b',
        'PUSH /s1',
        'POP /settings/b',
        'POP /settings/a',
      ],
      exit: '/s1',
      why: 'one more step back would leave the app',
    },
    {
      steps: ['POP /s1?x=1', 'PUSH /settings/a', 'PUSH /settings/b', 'PUSH /settings/c'],
      exit: '/s1?x=1',
      why: 'a step back would stay inside',
    },
    {
      steps: ['POP /s1', 'PUSH /settings/a', 'PUSH /settings/b', 'POP /settings/a'],
      exit: -1,
      why: 'the user has gone back already',
    },
    {
      steps: ['POP /s1', 'PUSH /moved', 'REPLACE /settings/a', 'PUSH /settings/b'],
      exit: '/s1',
      why: 'an address that only leads on is no place to return to',
    },
  ])('$steps: $exit, since $why', ({ steps, exit }) => {
    let trail: SettingsTrail = { depth: 0 };
    for (const step of steps) {
      const [type, address] = step.split(' ') as ['PUSH' | 'POP' | 'REPLACE', string];
      trail = followTrail(trail, new URL(address, 'https://page'), type);
    }
    expect(settingsExit(trail)).toBe(exit);
  });
});

describe('the settings’ back button', () => {
  it.each([
    { states: ['waiting', 'running'], unread: 1, label: 'Back · 1 needs you' },
    { states: ['waiting', 'waiting'], unread: 0, label: 'Back · 2 need you' },
    { states: ['running', 'archived'], unread: 3, label: 'Back · 3 finished' },
    { states: ['running', 'queued', 'idle'], unread: 0, label: 'Back · 2 running' },
    { states: ['idle'], unread: 0, label: 'Back' },
  ])('$states, $unread unread: $label', ({ states, unread, label }) => {
    initI18n({ initial: 'en' });
    const sessions = states.map((state) => fakeSession({ state: state as SessionState }));
    expect(settingsBack({ p1: sessions }, unread, translate).label).toBe(label);
  });
});
