import { randomBytes } from 'node:crypto';

export interface TicketsOptions {
  now: () => number;
  lifetimeMs: number;
}

/** Keeps what belongs to texts that nobody can guess and that travel through a browser’s address bar. */
export function createTickets<Value>({ now, lifetimeMs }: TicketsOptions) {
  const tickets = new Map<string, { value: Value; expiresAt: number }>();

  function issue(value: Value): string {
    // Nobody redeems those that were never followed.
    for (const [old, { expiresAt }] of tickets) if (expiresAt <= now()) tickets.delete(old);
    const ticket = randomBytes(24).toString('base64url');
    tickets.set(ticket, { value, expiresAt: now() + lifetimeMs });
    return ticket;
  }

  function read(ticket: string): Value | undefined {
    const kept = tickets.get(ticket);
    return kept && kept.expiresAt > now() ? kept.value : undefined;
  }

  /** Reads it for the last time. */
  function redeem(ticket: string): Value | undefined {
    const value = read(ticket);
    tickets.delete(ticket);
    return value;
  }

  return { issue, read, redeem };
}
