/*
 * Turns console calls and uncaught exceptions from the browser's protocol into one message shape
 * with level, text, source address and frame. Events about execution contexts keep a map from
 * context to frame id, which both handlers use to look up the frame. They also share one timer
 * that lets go of logged objects.
 */
import { toAppUrl } from '../../origin.ts';
import type { ConsoleMessage } from '../../page.ts';
import type { Frames } from './frames.ts';
import type { Protocol, Session } from '../protocol.ts';

/**
 * Types not listed here, such as `log`, come out as 'info'.
 */
const LEVELS: Readonly<Record<string, ConsoleMessage['level']>> = {
  debug: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
};

/** Until then the browser keeps alive whatever objects a page has logged. */
const RELEASE_DELAY_MS = 1_000;

/** Hands on what a page logs and what none of its scripts caught. Needs the session's `Runtime`. */
export function readConsole(
  session: Session,
  frames: Frames,
  onMessage: (message: ConsoleMessage) => void,
): void {
  const frameIds = new Map<number, string>();
  let release: NodeJS.Timeout | undefined;

  function releaseLater(): void {
    // A pending timer is kept, so a burst of fifty logged objects leads to one release.
    // Unreferenced, it doesn't hold up the exit of the process.
    release ??= setTimeout(() => {
      // Without this reset `??=` would never start a second timer.
      release = undefined;
      session.tell('Runtime.releaseObjectGroup', { objectGroup: 'console' });
      session.tell('Runtime.discardConsoleEntries');
    }, RELEASE_DELAY_MS).unref();
  }

  function frameOf(contextId: number | undefined) {
    // A context that is unknown or already destroyed gives a null frame; the message is still
    // handed on.
    const frameId = contextId === undefined ? undefined : frameIds.get(contextId);
    return frameId === undefined ? null : frames.get(frameId);
  }

  session.on('Runtime.executionContextCreated', ({ context }) => {
    frameIds.set(context.id, (context.auxData as { frameId: string }).frameId);
  });
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    frameIds.delete(executionContextId);
  });
  session.on('Runtime.executionContextsCleared', () => frameIds.clear());

  session.on('Runtime.consoleAPICalled', ({ type, args, executionContextId, stackTrace }) => {
    if (args.some((arg) => arg.objectId !== undefined)) releaseLater();
    const sourceUrl = stackTrace?.callFrames[0]?.url;
    onMessage({
      level: LEVELS[type] ?? 'info',
      message: args.map(textOf).join(' '),
      ...(sourceUrl && { sourceUrl: toAppUrl(sourceUrl) }),
      frame: frameOf(executionContextId),
    });
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    const { text, exception, url, executionContextId } = exceptionDetails;
    if (exception?.objectId !== undefined) releaseLater();
    onMessage({
      level: 'error',
      message: exception ? `${text} ${textOf(exception)}` : text,
      ...(url && { sourceUrl: toAppUrl(url) }),
      frame: frameOf(executionContextId),
    });
  });
}

function textOf({ type, value, description }: Protocol.Runtime.RemoteObject): string {
  // `undefined` and `null` come without a description, so their value is spelled out: logging 'a',
  // 5 and undefined gives "a 5 undefined".
  return type === 'string' ? String(value) : (description ?? String(value));
}
