import { expect, it, vi } from 'vitest';
import { createRegistries, createRegistry, slotEntries } from './index.ts';

it('lists by order, and equal orders as they came', () => {
  const registry = createRegistry('test');
  for (const entry of [{ id: 'a', order: 10 }, { id: 'b' }, { id: 'c', order: 10 }]) {
    registry.register(entry);
  }
  registry.register({ id: 'first', order: -1 });

  expect(registry.list().map(({ id }) => id)).toEqual(['first', 'b', 'a', 'c']);
  expect(registry.list()).toBe(registry.list());
});

it('refuses a taken id and changes nothing', () => {
  const { slots } = createRegistries<string>();
  slots.register({ id: 'files', slot: 'timeline.notice', render: () => '' });
  const list = slots.list();
  const listener = vi.fn();
  slots.subscribe(listener);

  expect(() => slots.register({ id: 'files', slot: 'composer.status', render: () => '' })).toThrow(
    '注册表 slots：id 重复 files',
  );
  expect(slots.list()).toBe(list);
  expect(listener).not.toHaveBeenCalled();
  expect([slotEntries(list, 'timeline.notice'), slotEntries(list, 'composer.status')]).toEqual([
    list,
    [],
  ]);
});

it('leaves a later registration of the same entry alone', () => {
  const registry = createRegistry('test');
  const entry = { id: 'a' };
  const removeFirst = registry.register(entry);
  removeFirst();
  registry.register(entry);
  const listener = vi.fn();
  registry.subscribe(listener);

  removeFirst();

  expect(registry.get('a')).toBe(entry);
  expect(listener).not.toHaveBeenCalled();
});
