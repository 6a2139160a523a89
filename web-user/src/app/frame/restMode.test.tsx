/*
 * Runs `createRestMode` on the real document with one endless and one finite CSS animation, and
 * reads the play states before and after resting.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createRestMode } from './restMode.ts';

const styles = `
  @keyframes turn { to { rotate: 1turn } }
  .endless { animation: turn 1s infinite }
  .once { animation: turn 60s }`;

/**
 * In the order of the elements in the page: the endless one first, then the finite one, then what
 * a test appends.
 */
const playStates = () => document.getAnimations().map(({ playState }) => playState);
const started = () =>
  new Promise((resolve) => document.addEventListener('animationstart', resolve, { once: true }));

beforeEach(() => {
  document.body.innerHTML = `<style>${styles}</style><i class="endless"></i><i class="once"></i>`;
});
afterEach(() => {
  document.body.innerHTML = '';
});

it('stops endless animations alone, also those that begin later, and lets them go on', async () => {
  const restMode = createRestMode(document);
  restMode.set(true);
  expect(playStates()).toEqual(['paused', 'running']);
  expect(document.documentElement.hasAttribute('data-qd-rest')).toBe(true);

  const start = started();
  document.body.append(Object.assign(document.createElement('i'), { className: 'endless' }));
  // The rest mode listens on the same document in the capture phase, so it has paused the new
  // animation before this promise resolves.
  await start;
  expect(playStates()).toEqual(['paused', 'running', 'paused']);

  restMode.dispose();
  expect(playStates()).toEqual(['running', 'running', 'running']);
  expect(document.documentElement.hasAttribute('data-qd-rest')).toBe(false);
});

it('leaves alone what somebody else has stopped', () => {
  const [endless] = document.getAnimations();
  endless?.pause();
  // The animation is paused already, so resting doesn't note it as its own, and waking doesn't
  // play it.
  const restMode = createRestMode(document);
  restMode.set(true);
  restMode.set(false);
  expect(playStates()).toEqual(['paused', 'running']);
});
