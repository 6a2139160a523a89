import { messageOf } from '@qd/core/messageOf.ts';

// What the runtime puts before the message of a failed handler, and behind it the error's class.
const WRAPPER = /^Error invoking remote method '[^']*': (?:[A-Za-z]*Error: )?/;

/** The host's failure with nothing but its own message, so that a code stands first in it. */
export function cleanIpcError(error: unknown): Error {
  return new Error(messageOf(error).replace(WRAPPER, ''));
}
