/*
 * Checks that a step finds its subagent despite case and closing dots, when either text contains
 * the other. Teal and Sky both match “Check the open trails”; the later one, Sky, wins.
 */
import { expect, it } from 'vitest';
import { planStepOwner } from './planOwner.ts';

const subagents = [
  { name: 'Coral', task: 'Read the routes' },
  { name: 'Teal', task: 'Check the open trails. ' },
  { name: 'Sky', task: 'Check the open trails again' },
  { name: 'Amber', task: '' },
];

it.each([
  ['read the routes', 'Coral'],
  ['Read the routes and their tests', 'Coral'],
  ['Check the open trails', 'Sky'],
  ['Write the page', undefined],
  ['', undefined],
])('gives the step “%s” to %s', (step, name) => {
  expect(planStepOwner(subagents, step)).toBe(name);
});
