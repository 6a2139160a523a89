import { createHmac, randomBytes } from 'node:crypto';
import type { ServiceState } from '../state.ts';

/** What one host name of the gateway shows. */
export type Shown =
  | { kind: 'site'; projectId: string; port: number; isFramed: boolean }
  | { kind: 'file'; projectId: string; path: string };

export type PreviewNames = ReturnType<typeof createPreviewNames>;

/**
 * The host names that the gateway has handed out; it knows no other. The same site always gets the
 * same name, which nobody can guess: what it has stored in the browser is there the next time.
 */
export function createPreviewNames(state: ServiceState) {
  const key = previewKey(state);
  const names = new Map<string, Shown>();

  function handOut(shown: Shown): string {
    const digest = createHmac('sha256', key).update(JSON.stringify(shown)).digest('hex');
    const secret = lettersAndDigits(digest);
    const name = shown.kind === 'site' ? `${shown.port}-${secret}` : secret;
    names.set(name, shown);
    return name;
  }

  return { handOut, find: (name: string) => names.get(name) };
}

/** Kept over restarts, as the names made with it are kept by browsers. */
export function previewKey(state: ServiceState): string {
  const keys = state.table<string>('keys');
  const key = keys.get('previews') ?? randomBytes(32).toString('base64url');
  keys.set('previews', key);
  return key;
}

/** 26 of them, all that a host name may hold. */
export function lettersAndDigits(hex: string): string {
  return BigInt(`0x${hex}`).toString(36).padStart(26, '0').slice(-26);
}
