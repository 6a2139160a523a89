import type { DesktopBridge, HostCalls, HostEvents } from '@qd/core/ipc/calls.ts';
import type { EventChannel, InvokeChannel } from '@qd/core/ipc/channels.ts';

type Answers = {
  [C in InvokeChannel]?: (
    arg: HostCalls[C]['arg'],
  ) => HostCalls[C]['result'] | Promise<HostCalls[C]['result']>;
};

export interface FakeBridge extends DesktopBridge {
  /** What the page asked, in order: the channel and its argument, if any. */
  calls: [channel: InvokeChannel, ...args: unknown[]][];
  callsOf: (channel: InvokeChannel) => unknown[];
  emit: <C extends EventChannel>(channel: C, payload: HostEvents[C]) => void;
  subscriptionCount: (channel: EventChannel) => number;
}

/** A host that answers as it is told, and with nothing on every other channel. */
export function createFakeBridge(
  answers: Answers = {},
  pathForFile?: DesktopBridge['pathForFile'],
): FakeBridge {
  const calls: FakeBridge['calls'] = [];
  const subscriptions: [EventChannel, (payload: never) => void][] = [];
  const listenersOf = (channel: EventChannel) =>
    subscriptions.filter(([name]) => name === channel).map(([, listener]) => listener);

  return {
    ...(pathForFile && { pathForFile }),
    async invoke(channel, ...args) {
      calls.push([channel, ...args]);
      const answer = answers[channel] as ((arg: unknown) => never) | undefined;
      return answer?.(args[0]) as never;
    },
    on(channel, listener) {
      const subscription: (typeof subscriptions)[number] = [channel, listener];
      subscriptions.push(subscription);
      return () => void subscriptions.splice(subscriptions.indexOf(subscription), 1);
    },
    calls,
    callsOf: (channel) => calls.filter(([name]) => name === channel).map(([, arg]) => arg),
    emit(channel, payload) {
      for (const listener of listenersOf(channel)) listener(payload as never);
    },
    subscriptionCount: (channel) => listenersOf(channel).length,
  };
}
