import { parseJson, recordOf } from '@qd/core/json.ts';
import { pageLocalStorage, readLocalStorage } from '../../platform/storage/localStorage.ts';

let marks: Readonly<Record<string, unknown>> | undefined;

/** What older versions noted of read sessions. It is read once, and no longer written. */
export function legacySeenMarks(): Readonly<Record<string, unknown>> {
  marks ??= recordOf(parseJson(readLocalStorage(pageLocalStorage(), 'qd.seen') ?? ''));
  return marks;
}
