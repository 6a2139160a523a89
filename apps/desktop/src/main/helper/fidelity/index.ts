/*
 * Plays the local execution program within the host's own process: request lines come in through
 * `write`, and answers and events go out to the line listeners in a later turn of the event loop.
 * A request first changes the shared memory in `followRequest`, then gets its answer from
 * `fidelityAnswer`, and a cancel may add a confirmation. `started`, `states` and `running` live as
 * long as the fake does, so later answers agree with what a script brought about earlier.
 */
import { isRecord, parseJson } from '@qd/core/json.ts';
import type { HelperParams } from '../../localServices.ts';
import type { ExitListener, HelperProcess } from '../spawnHelper.ts';
import { fidelityAnswer, type FidelityMemory, type LinkState } from './answer.ts';

/** Begin the `request_id` of a `local_exec.cancel` by which a script brings something about. */
const FIDELITY_STATE = 'fidelity-state';
/**
 * Session ids follow, parted by commas. With nothing after the colon the list becomes empty.
 */
const FIDELITY_RUNNING = 'fidelity-running';
/**
 * Works alone, for `SSH_CONFIG`, or with a colon and another path.
 */
const FIDELITY_CONFIRM = 'fidelity-confirm';

/**
 * A state outside this list makes the command count as no state change.
 */
const EXEC_STATES: readonly string[] = ['connecting', 'connected', 'offline', 'stopped'];
const CONNECTED: LinkState = { state: 'connected', reason: null };
const SSH_CONFIG = '~/.ssh/config';
const FIDELITY_CONFIRM_REASON = 'Agent 需要读取 SSH 配置以连接开发服务器。';

/**
 * Stands in for the local execution program while a script takes screenshots. Only a host that was
 * started for that loads this folder. `harnessMode` is asked at every request.
 */
export function createFidelityHelperProcess(harnessMode: () => string | null): HelperProcess {
  const lineListeners: ((line: string) => void)[] = [];
  const exitListeners: ExitListener[] = [];
  const memory: FidelityMemory = { started: new Set(), states: new Map(), running: [] };
  let hasEnded = false;
  let confirmCount = 0;

  // The first call settles the signal. `hasEnded` is set at once, so nothing more is sent, while
  // the exit listeners hear of it in a later turn, with exit code 0.
  function end(signal: NodeJS.Signals | null): void {
    if (hasEnded) return;
    hasEnded = true;
    setImmediate(() => {
      for (const listener of exitListeners) listener(0, signal);
    });
  }

  function confirmEvents({ session_id, request_id }: HelperParams): object[] {
    // An empty path means the default place; null means that the request is no such command.
    const path = request_id === FIDELITY_CONFIRM ? '' : commandOf(request_id, FIDELITY_CONFIRM);
    if (path === null || typeof session_id !== 'string') return [];
    confirmCount += 1;
    // For another path the last spread gets `false`, which adds nothing, so the `reason` key is
    // missing rather than undefined.
    const data = {
      id: `cfm_${confirmCount}`,
      session_id,
      path: path || SSH_CONFIG,
      timeout_ms: 60_000,
      ...((path || SSH_CONFIG) === SSH_CONFIG && { reason: FIDELITY_CONFIRM_REASON }),
    };
    return [{ event: 'local_exec.confirm', data }];
  }

  return {
    write(text) {
      const line = parseJson(text);
      if (hasEnded || !isRecord(line)) return;
      const { id, method } = line;
      // Such a line gets no answer at all, not even an error, since without a numeric id or a
      // method there is nothing to answer to.
      if (typeof id !== 'number' || typeof method !== 'string') return;

      const params = isRecord(line.params) ? line.params : {};
      // Must come before the answer: it may put a new array in `memory.running`, and the spread
      // below copies the reference that is there by then.
      const events = followRequest(method, params, memory);
      const answer = fidelityAnswer({ ...memory, method, params, harnessMode: harnessMode() });
      if (method === 'local_exec.cancel') events.push(...confirmEvents(params));
      // `write` returns before a listener hears the answer. The check inside is needed since the
      // fake may end in between.
      setImmediate(() => {
        if (hasEnded) return;
        // The answer goes before the events that the request caused.
        for (const said of [{ id, ...answer }, ...events]) {
          for (const listener of lineListeners) listener(JSON.stringify(said));
        }
      });
    },
    end: () => end(null),
    kill: (signal = 'SIGTERM') => end(signal),
    onLine: (listener) => void lineListeners.push(listener),
    onExit: (listener) => void exitListeners.push(listener),
  };
}

/** Which agents the page's address wants this computer to have. */
export function harnessQuery(address: string): string | null {
  // `URL.parse` gives null for a bad address instead of throwing, and the last `??` turns the
  // undefined of that case into null.
  return URL.parse(address)?.searchParams.get('mockHarness') ?? null;
}

/** Takes in what a request changes, and returns the events that come of it. */
function followRequest(method: string, params: HelperParams, memory: FidelityMemory): object[] {
  const { started, states } = memory;
  const session = typeof params.session_id === 'string' ? params.session_id : null;
  switch (method) {
    case 'local_exec.cancel': {
      const running = commandOf(params.request_id, FIDELITY_RUNNING);
      // Compares with null because an empty string is a valid command, the one that clears the
      // list.
      if (running !== null) {
        const ids = running.split(',').map((id) => id.trim());
        // Replaces the array in `memory` itself; a destructured `running` would leave the memory
        // as it was.
        memory.running = ids.filter((id) => id !== '');
      }
      const change = fidelityStateChange(params);
      if (session === null || !change) return [];
      // A session that was never started must still show up in `local_exec.status`, which goes
      // through `started`.
      started.add(session);
      // `states` holds only links that aren't connected. Reconnecting relies on this, as it takes
      // each key for a link to bring back.
      if (change.state === 'connected') states.delete(session);
      else states.set(session, change);
      return [stateEvent(session, change)];
    }
    case 'local_exec.start':
      // `delete` tells whether the link was away, so starting a session whose link stands sends no
      // event.
      return session !== null && states.delete(session) ? [stateEvent(session, CONNECTED)] : [];
    case 'local_exec.reconnect': {
      // Without a session each id is compared with itself, so all match. The keys are copied
      // before the loop deletes them.
      const away = [...states.keys()].filter((id) => id === (session ?? id));
      for (const id of away) states.delete(id);
      return away.map((id) => stateEvent(id, CONNECTED));
    }
    default:
      return [];
  }
}

function stateEvent(session_id: string, { state, reason }: LinkState): object {
  return { event: 'local_exec.event', data: { kind: 'state', session_id, state, reason } };
}

/** The state that a cancelled request stands for. Its reason may hold colons. */
function fidelityStateChange({ request_id }: HelperParams): LinkState | null {
  // `offline:open:403: no` splits into `offline` and three more parts, joined again as `open:403:
  // no`. Any other request leaves an empty list, hence an empty state, which isn't in
  // `EXEC_STATES`.
  const [state = '', ...reason] = commandOf(request_id, FIDELITY_STATE)?.split(':') ?? [];
  return EXEC_STATES.includes(state) ? { state, reason: reason.join(':') || null } : null;
}

/** What stands behind the command's name and a colon. Null: this is no such command. */
function commandOf(requestId: unknown, name: string): string | null {
  if (typeof requestId !== 'string' || !requestId.startsWith(`${name}:`)) return null;
  // The one more is the colon: `fidelity-state` has 14 characters, so `fidelity-state:offline` is
  // cut at 15 and leaves `offline`.
  return requestId.slice(name.length + 1);
}
