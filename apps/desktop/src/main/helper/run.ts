import type { HelperEvent } from '@qd/core/ipc/records.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { isRecord } from '@qd/core/json.ts';
import type { helperRegistration } from './helperRegistration.ts';
import type { HelperParams } from '../localServices.ts';
import type { Log } from '../log/fileLog.ts';
import { openConnection } from './connection.ts';
import { helperExited } from './error.ts';
import type { HelperInitParams } from './protocol.ts';
import { createRegistration, type Registration } from './registration.ts';
import type { HelperProcess } from './spawnHelper.ts';
import { createTokenPush } from './tokenPush.ts';

export interface RunOptions {
  init: () => Promise<HelperInitParams>;
  token: (isForced: boolean) => Promise<KelvaneToken | null>;
  /** Without it this computer isn't registered as a device. */
  registration?: ReturnType<typeof helperRegistration>;
  log: Log;
}

export interface RunHooks {
  nextId: () => number;
  onEvent: (event: HelperEvent, size: number) => void;
  /** The program has answered for the first time. */
  onInitialised: () => void;
  onTokenRecovered: () => void;
}

/** One process of the program, from its first line to its end. */
export interface HelperRun {
  readonly process: HelperProcess;
  /**
   * Resolves with the program's version once it has its parameters, and the user's token or a plan
   * to get one. Fails when it ends before.
   */
  readonly ready: Promise<string | undefined>;
  /** What `ready` waits for. */
  readonly stage: 'init_params' | 'helper.init' | 'auth' | null;
  /** Sends at once, ready or not. */
  request: (method: string, params?: HelperParams) => Promise<unknown>;
  authChanged: () => void;
  /** The app quits: the program gets nothing more by itself. */
  quiet: () => void;
  /** The process has ended. */
  close: () => void;
}

export function startRun(process: HelperProcess, options: RunOptions, hooks: RunHooks): HelperRun {
  const { registration: memory, log } = options;
  const connection = openConnection({
    process,
    nextId: hooks.nextId,
    onEvent(event, size) {
      if (event.type === 'auth.required') tokens.replace();
      hooks.onEvent(event, size);
    },
    log,
  });
  let registration: Registration | undefined;
  const tokens = createTokenPush({
    connection,
    token: options.token,
    onUser: (userId) => registration?.follow(userId),
    onRecovered: hooks.onTokenRecovered,
    log,
  });
  let stage: HelperRun['stage'] = 'init_params';
  const ended = Promise.withResolvers<never>();

  async function initialise(): Promise<string | undefined> {
    const params = await options.init();
    stage = 'helper.init';
    const answer = await connection.request('helper.init', { ...params });
    hooks.onInitialised();
    const { client_version, client_device_id } = params;
    const keyOf = (userId: string) => [client_version, client_device_id, userId].join('|');
    if (memory) registration = createRegistration({ connection, memory, keyOf, log });
    stage = 'auth';
    await tokens.start();
    stage = null;
    return isRecord(answer) && typeof answer.version === 'string' ? answer.version : undefined;
  }

  function quiet(): void {
    tokens.end();
    registration?.follow(null);
  }

  return {
    process,
    ready: Promise.race([initialise(), ended.promise]),
    get stage() {
      return stage;
    },
    request: connection.request,
    authChanged: tokens.authChanged,
    quiet,
    close() {
      quiet();
      connection.close();
      ended.reject(helperExited());
    },
  };
}
