/*
 * Checks the way of a helper request through whitelist, user confirmation and helper, each
 * replaced by a mock. Every step hands on a different object, so the tests can tell whose output
 * the next step received. Further tests cover failures after the confirmation, the queue for
 * policy changes and the removal of paths from one result. All but one test share a single set of
 * handlers, and with it the queue.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { CheckHelperRequest, HelperConfirm, Supervisor } from '../localServices.ts';
import { fakeLocalServices } from '../testing/fakeLocalServices.ts';
import { helperHandlers } from './helper.ts';

const checkHelperRequest = vi.fn<CheckHelperRequest>();
const check = vi.fn<HelperConfirm['check']>();
const failed = vi.fn<HelperConfirm['failed']>();
const request = vi.fn<Supervisor['request']>();
const handlers = helperHandlers({
  helper: { ...fakeLocalServices().helper, request },
  checkHelperRequest,
  helperConfirm: { check, failed, observe() {} },
});
const call = (method: string) => handlers['helper:request']({ method, params: { raw: true } });

beforeEach(() => {
  // mockReset also drops answers queued by an earlier test. The defaults let a request through:
  // raw parameters become checked ones, then confirmed ones.
  checkHelperRequest.mockReset().mockReturnValue({ ok: true, params: { checked: true } });
  check.mockReset().mockResolvedValue({ confirmed: true });
  failed.mockReset().mockResolvedValue();
  request.mockReset().mockResolvedValue('result');
});

it('sends what whitelist and user have let through', async () => {
  expect(await call('local_run.start')).toBe('result');
  expect(checkHelperRequest).toHaveBeenCalledWith('local_run.start', { raw: true });
  expect(check).toHaveBeenCalledWith('local_run.start', { checked: true });
  expect(request).toHaveBeenCalledWith('local_run.start', { confirmed: true });
});

it('sends nothing that the whitelist or the user refuses', async () => {
  checkHelperRequest.mockReturnValueOnce({ ok: false, error: '方法不在白名单：auth.set' });
  await expect(call('auth.set')).rejects.toThrow('helper:request 不允许：方法不在白名单：auth.set');
  check.mockRejectedValueOnce(new Error('CANCELLED: 已取消'));
  await expect(call('local_run.start')).rejects.toThrow('CANCELLED: 已取消');
  expect(request).not.toHaveBeenCalled();
});

it('says that there is no program when the build has none', async () => {
  // These handlers have the plain fake services, whose helper stands for a build without the
  // program.
  const { 'helper:request': send } = helperHandlers(fakeLocalServices());
  await expect(send({ method: 'devices.local' })).rejects.toThrow(
    'HELPER_UNAVAILABLE: helper 没有在运行',
  );
});

it('tells the confirmation of a request that failed after it', async () => {
  const error = new Error('FOLDER_NOT_AUTHORIZED: no folder');
  request.mockRejectedValue(error);
  // Reporting the failure fails as well. The caller must still get the first error, and toBe asks
  // for the very same object.
  failed.mockRejectedValue(new Error('This must not hide the failure.'));
  await expect(call('local_run.start')).rejects.toBe(error);
  expect(failed).toHaveBeenCalledWith('local_run.start', { confirmed: true }, error);
});

it('judges a change of the policy once the one before is through', async () => {
  // Held open, so that the second policy change has to wait behind the first.
  const first = Promise.withResolvers<unknown>();
  request.mockReturnValueOnce(first.promise);
  const both = [call('local_exec.policy_set'), call('local_exec.policy_set')];
  await vi.waitFor(() => expect(request).toHaveBeenCalledOnce());
  // Nothing else waits for it.
  await call('local_exec.status');
  // Two policy changes were asked for, yet one has reached the confirmation. The status request,
  // which is not queued, has overtaken the other.
  expect(check.mock.calls.map(([method]) => method)).toEqual([
    'local_exec.policy_set',
    'local_exec.status',
  ]);
  // A failed change must free the queue, or the second would never settle.
  first.reject(new Error('HELPER_EXITED: helper 已退出'));
  expect(await Promise.allSettled(both)).toMatchObject([
    { status: 'rejected' },
    { value: 'result' },
  ]);
  // The first change, the status request and the second change.
  expect(check).toHaveBeenCalledTimes(3);
});

it('keeps paths in the list of installed tools from the page', async () => {
  // The entry that is not an object must pass through unchanged.
  const items = [{ name: 'a', path: '/home/user/a' }, 'odd'];
  request.mockResolvedValue({ items, total: 2 });
  expect(await call('inventory.scan_results')).toEqual({ items: [{ name: 'a' }, 'odd'], total: 2 });
  // The same result under another method keeps its paths.
  expect(await call('inventory.list')).toEqual({ items, total: 2 });
});
