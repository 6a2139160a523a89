import type { EventChannel, InvokeChannel } from '@qd/core/ipc/channels.ts';
import type { ShellBridge } from '@qd/shell/bridge.ts';

/** What the interface asks before it can draw anything, and the event after which it must ask anew. */
const FIRST_CALLS: readonly { channel: InvokeChannel; changedBy?: EventChannel }[] = [
  { channel: 'app:getInfo' },
  { channel: 'app:getDeviceId' },
  { channel: 'helper:getStatus', changedBy: 'helper:status' },
  { channel: 'auth:isSignedIn', changedBy: 'auth:changed' },
  { channel: 'auth:getToken', changedBy: 'auth:changed' },
];
/** Whoever asks later wants to know how things stand by then. */
const EARLY_MS = 10_000;

/**
 * The same bridge, which asks the host while the page's own script still loads. Each answer serves
 * the first such call.
 */
export function withEarlyAnswers(shell: ShellBridge): ShellBridge {
  const answers = new Map<string, Promise<unknown>>();
  for (const { channel, changedBy } of FIRST_CALLS) {
    const answer = shell.invoke(channel);
    // Whoever calls asks again after a failure.
    answer.catch(() => {});
    answers.set(channel, answer);
    if (changedBy) shell.on(changedBy, () => answers.delete(channel));
  }
  setTimeout(() => answers.clear(), EARLY_MS);

  return {
    ...shell,
    async invoke(channel, ...args) {
      const ask = () => shell.invoke(channel, ...args);
      const answer = args.length === 0 ? answers.get(channel) : undefined;
      answers.delete(channel);
      return answer ? answer.catch(ask) : ask();
    },
  };
}
