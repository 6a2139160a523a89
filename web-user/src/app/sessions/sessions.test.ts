/*
 * Pins down the link to a session, the data folder of a project, and what is derived from a
 * session's state and whereabouts. Each check names just the fields it depends on and leaves the
 * rest to the fixture's defaults.
 */
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { projectDataDir, sessionLink } from './sessionLinks.ts';
import {
  isCloudSessionIdle,
  isCloudSessionLive,
  isCloudSessionRunning,
  isListedSession,
  sessionSide,
} from './sessionState.ts';

it('links to the page in a browser and to the app from the app', () => {
  const page = { origin: 'https://cloud.example', pathname: '/app/' };
  expect(sessionLink('s1', { isClient: false }, page)).toBe(
    'https://cloud.example/app/#/sessions/s1',
  );
  expect(sessionLink('s1', { isClient: true }, page)).toBe('tolvenar://session/s1');
});

// The last named part of the folder counts, so trailing slashes are ignored: '/home/ann/shop//'
// gives 'shop'. The root and a missing folder have no such part, and the project's id 'p1' steps
// in.
it.each([
  { dir: '/home/ann/shop//', path: '/data/projects/shop' },
  { dir: '/', path: '/data/projects/p1' },
  { dir: undefined, path: '/data/projects/p1' },
])('finds the project of folder $dir in $path', ({ dir, path }) => {
  expect(projectDataDir({ project_id: 'p1', dir })).toBe(path);
});

it('leaves a session that another side controls to that side', () => {
  // Answers in the order idle, running, live. A queued session is none of the three, and local
  // control turns all three off even for an idle one.
  const stateOf = (fields: Parameters<typeof fakeSession>[0]) => {
    const session = fakeSession(fields);
    return [isCloudSessionIdle, isCloudSessionRunning, isCloudSessionLive].map((is) => is(session));
  };
  expect(stateOf({ state: 'suspended' })).toEqual([true, false, true]);
  expect(stateOf({ state: 'waiting' })).toEqual([false, true, true]);
  expect(stateOf({ state: 'queued' })).toEqual([false, false, false]);
  expect(stateOf({ state: 'idle', control_side: 'local' })).toEqual([false, false, false]);
});

it('knows where a session lives and whether it is listed', () => {
  expect(sessionSide(fakeSession({ cloud_attach: { device: 'd1' } }))).toBe('local');
  expect(sessionSide(fakeSession({ run_location: 'cloud' }))).toBe('cloud');
  expect(isListedSession(fakeSession())).toBe(true);
  expect(isListedSession(fakeSession({ state: 'archived' }))).toBe(false);
  expect(isListedSession(fakeSession({ kind: 'system_repair' }))).toBe(false);
});
