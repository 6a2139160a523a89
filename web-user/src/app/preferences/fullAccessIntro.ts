import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '../platform/storage/localStorage.ts';

// Before the first task that may do everything without asking, the user is told once what that means.

const keyOf = (userId: string) => `qd.fullAccessIntro.${userId}`;

export function fullAccessIntroSeen(userId: string): boolean {
  return readLocalStorage(pageLocalStorage(), keyOf(userId)) === '1';
}

export function markFullAccessIntroSeen(userId: string): void {
  writeLocalStorage(pageLocalStorage(), keyOf(userId), '1');
}
