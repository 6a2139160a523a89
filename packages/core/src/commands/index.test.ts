import { expect, it } from 'vitest';
import { createCommandBus, NoCommandHandlerError } from './index.ts';

it('settles a call when its handler is done, and without a value', async () => {
  const bus = createCommandBus();
  const seen: unknown[] = [];
  bus.handle('session.focus', async ({ sessionId }) => {
    await Promise.resolve();
    return seen.push(sessionId);
  });

  await expect(bus.call('session.focus', { sessionId: 's1' })).resolves.toBeUndefined();
  expect(seen).toEqual(['s1']);
});

it('fails a call, never the caller’s own step, when there is no handler or the handler throws', async () => {
  const bus = createCommandBus();
  const unanswered = bus.call('composer.focus', {});
  await expect(unanswered).rejects.toThrow(NoCommandHandlerError);
  await expect(unanswered).rejects.toMatchObject({
    command: 'composer.focus',
    message: '没有模块处理命令 composer.focus',
  });

  bus.handle('composer.focus', () => {
    throw new RangeError('no composer');
  });
  await expect(bus.call('composer.focus', {})).rejects.toThrow(RangeError);
});

it('gives a topic one handler at a time', () => {
  const bus = createCommandBus();
  const remove = bus.handle('drawer.close', () => {});
  expect(() => bus.handle('drawer.close', () => {})).toThrow('命令 drawer.close 已有处理方');

  remove();
  bus.handle('drawer.close', () => {});
  remove();
  expect([bus.has('drawer.close'), bus.has('drawer.open')]).toEqual([true, false]);
});
