import { createOrder } from '@qd/core/inOrder.ts';
import { isRecord } from '@qd/core/json.ts';
import type { LocalServices } from '../localServices.ts';
import type { HandlersOf } from './handlersOf.ts';

export type HelperHandlerOptions = Pick<
  LocalServices,
  'helper' | 'checkHelperRequest' | 'helperConfirm'
>;

export function helperHandlers(options: HelperHandlerOptions): HandlersOf<'helper'> {
  const { helper, checkHelperRequest, helperConfirm } = options;
  const inOrder = createOrder();

  async function request(method: string, params: unknown): Promise<unknown> {
    const checked = checkHelperRequest(method, params);
    if (!checked.ok) throw new Error(`helper:request 不允许：${checked.error}`);

    const confirmed = await helperConfirm.check(method, checked.params);
    try {
      return scrubHelperResult(method, await helper.request(method, confirmed));
    } catch (error) {
      try {
        await helperConfirm.failed(method, confirmed, error);
      } catch {
        // At worst the user is asked again.
      }
      throw error;
    }
  }

  return {
    'helper:getStatus': () => helper.status(),
    'helper:restart': () => helper.restart(),
    'helper:request'({ method, params }) {
      if (method !== 'local_exec.policy_set') return request(method, params);
      // Whether it widens the policy shows beside the present one. Another change in between could make
      // that one narrower, and this one undo it unasked.
      return inOrder(() => request(method, params));
    },
  };
}

/** The list of what agent tools have installed here names paths, which are not for the page. */
function scrubHelperResult(method: string, result: unknown): unknown {
  if (method !== 'inventory.scan_results' || !isRecord(result)) return result;
  if (!Array.isArray(result.items)) return result;
  return { ...result, items: result.items.map(withoutPath) };
}

function withoutPath(item: unknown): unknown {
  if (!isRecord(item)) return item;
  const { path: _path, ...others } = item;
  return others;
}
