/*
 * Evaluates an expression over the session, waits for its promise and returns the value, with
 * focus emulated around the call if asked.
 */
import type { Session } from '../protocol.ts';

/** Runs a script and gives what its promise resolves with, as plain data. */
export async function evaluateTrusted(
  session: Session,
  script: { expression: string; contextId?: number },
  focused: boolean,
): Promise<unknown> {
  const emulateFocus = (enabled: boolean) =>
    session.send('Emulation.setFocusEmulationEnabled', { enabled });
  if (focused) await emulateFocus(true);
  try {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      ...script,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    // A script that throws or rejects doesn't make `send` reject; its error arrives as data in the
    // answer.
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    return result.value as unknown;
  } finally {
    if (focused) await emulateFocus(false);
  }
}
