/*
 * Dispatches the host's requests by method name. A call is looked up among the signed-in account's
 * methods, then the fixed ones, then the table of refusals, and whatever is left ends in a
 * `HelperFailure`. The config and the account are shared state: `helper.init` has to set the first
 * before `auth.set` can open the second.
 */
import { createOrder } from '@qd/core/inOrder.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Account } from './account.ts';
import { readConfig, type HelperConfig } from './config.ts';
import { pathOfLoginShell, pathWithoutNpm } from './exec/environment.ts';
import { HelperFailure, requireText } from './failure.ts';
import { detectHarnesses } from './harnesses.ts';
import type { Emit, Methods, Params } from './protocol.ts';

export interface Helper {
  call: (method: string, params: Params) => Promise<unknown>;
  /** Ends all work. */
  close: () => void;
}

export interface HelperOptions {
  version: string;
  emit: Emit;
  /** The host asks this program to end. */
  onShutdown: () => void;
}

/** Agents work in the cloud; only their tools run here. */
const REFUSED: Readonly<Record<string, readonly [code: string, message: string]>> = {
  'local_run.start': ['HARNESS_NOT_HOSTABLE', '智能体只能在云主机上运行'],
  'local_run.send': ['NO_LOCAL_RUN', '这台电脑上没有运行这个任务'],
  'local_run.answer_approval': ['NO_LOCAL_RUN', '这台电脑上没有运行这个任务'],
  'local_run.stop': ['NO_LOCAL_RUN', '这台电脑上没有运行这个任务'],
  'handoff.start': ['NO_LOCAL_RUN', '这台电脑不能运行智能体'],
};

/** Answers the host's requests. What belongs to a user is there only while that user is signed in. */
export function createHelper({ version, emit, onShutdown }: HelperOptions): Helper {
  let config: HelperConfig | undefined;
  let account: Account | undefined;
  /** Sign-ins change one after another. */
  const inOrder = createOrder();

  function closeAccount(reason: string): void {
    account?.close(reason);
    account = undefined;
  }

  const methods: Methods = {
    async 'helper.init'(params) {
      config = await readConfig(params);
      // Later lookups such as `harness.detect` read this variable, so it has to be settled here.
      // On macOS the login shell's path replaces the trimmed one, which stays if the shell gives
      // none.
      process.env.PATH = pathWithoutNpm(process.env.PATH);
      if (config.platform === 'macos') {
        process.env.PATH = (await pathOfLoginShell(process.env.SHELL)) ?? process.env.PATH;
      }
      return { version };
    },
    'helper.ping': () => ({}),
    'helper.shutdown': () => onShutdown(),

    'auth.set': (params) =>
      inOrder(async () => {
        if (!config) throw new HelperFailure('NOT_INITIALIZED', '还没有收到 helper.init');
        const token = {
          access_token: requireText(params, 'access_token'),
          user_id: requireText(params, 'user_id'),
          expires_at: Number(params?.expires_at),
        };
        // The same user again only brings a new token, so the open account is kept.
        if (account?.userId === token.user_id) return account.renew(token);
        // The old account goes before the new one opens. If opening fails, `account` stays
        // undefined and nobody is signed in.
        closeAccount('signed_out');
        // Most of this program, which would only hold up the first answer.
        const { openAccount } = await import('./account.ts');
        account = await openAccount({ config, token, emit });
      }),
    'auth.clear': () => inOrder(async () => closeAccount('signed_out')),

    'harness.detect': () => detectHarnesses(process.env.PATH ?? ''),
    'harness.running': () => ({ sessions: [] }),
    'handoff.status': () => ({ handoffs: [] }),
    'local_run.status': () => ({ active: null, pending: 0, reclaimed: 0 }),
  };

  return {
    async call(name, params) {
      // An account's method wins over a fixed one of the same name.
      const method = lookUp(account?.methods ?? {}, name) ?? lookUp(methods, name);
      if (method) return method(params);
      const [code, message] = lookUp(REFUSED, name) ?? [];
      if (code !== undefined) throw new HelperFailure(code, message ?? '');
      // Without an account, a name such as `devices.list` gets `SIGNED_OUT`, while `foo.bar` gets
      // `UNSUPPORTED`. With an account, a name from these groups that it doesn't offer is
      // unsupported too.
      if (!account && /^(?:devices|inventory|local_exec|session_import)\./.test(name)) {
        throw new HelperFailure('SIGNED_OUT', '还没有登录');
      }
      throw new HelperFailure('UNSUPPORTED', `这台电脑不支持 ${name}`);
    },
    close: () => closeAccount('computer_not_running'),
  };
}
