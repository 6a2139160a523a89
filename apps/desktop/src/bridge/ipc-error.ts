// What the runtime puts before the message of a failed handler, and behind it the error's class.
const WRAPPER = /^Error invoking remote method '[^']*': (?:[A-Za-z]*Error: )?/;

/** The host's failure with nothing but its own message, so that a code stands first in it. */
export function cleanIpcError(error: unknown): Error {
  const message = error instanceof Error ? error.message : String(error);
  return new Error(message.replace(WRAPPER, ''));
}
