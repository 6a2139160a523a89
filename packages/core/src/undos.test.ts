import { expect, it } from 'vitest';
import { joinUndos } from './undos.ts';

it('undoes the last first, and each once', () => {
  const undone: string[] = [];
  const undos = ['page', 'slot in it'].map((name) => () => undone.push(name));
  const undo = joinUndos(undos);
  undos.push(() => undone.push('button there'));
  undo();
  undo();
  expect(undone).toEqual(['button there', 'slot in it', 'page']);
});
