/*
 * Checks in real `localStorage` that the two records of a choice stay apart and that unreadable
 * ones fall back.
 */
import { beforeEach, expect, it } from 'vitest';
import {
  loadLastNewTaskChoice,
  loadNewTaskModelChoice,
  saveLastNewTaskChoice,
  saveNewTaskModelChoice,
} from './newTaskChoice.ts';

beforeEach(() => localStorage.clear());

it('remembers a user’s last task with its source, and the picker’s choice without', () => {
  const choice = { harness: 'codex', model: 'gpt-5', effort: 'high' } as const;
  const source = { source: 'user_subscription', provider: 'chatgpt', ref: 'sa_1' } as const;
  saveNewTaskModelChoice({ ...choice, ...source });
  // Differs in its model, which shows which record a load has read.
  saveLastNewTaskChoice('u1', { ...choice, ...source, model: 'gpt-6' });

  expect(loadNewTaskModelChoice()).toEqual(choice);
  expect(loadLastNewTaskChoice('u1')).toEqual({ ...choice, ...source, model: 'gpt-6' });
  // `u2` has no record, so the picker's choice steps in.
  expect(loadLastNewTaskChoice('u2')).toEqual(choice);
});

it('begins with the usual agent when nothing readable is stored', () => {
  // Broken JSON here, then valid JSON without a `harness`: both count as nothing.
  localStorage.setItem('qd.newTask.model', '{"harness":');
  localStorage.setItem('qd.newTask.last:u1', '[]');
  expect(loadLastNewTaskChoice('u1')).toEqual({ harness: 'claude_code' });
});
