import { use } from 'react';
import { createPageMemory, memoryKey, useRemembered } from '#app/pageMemory.ts';
import { UserContext } from './rowContexts.ts';

const opened = createPageMemory<boolean>();

/**
 * Whether the user has opened a part of the session, and the change of that. It stays open while its
 * row is scrolled away, so that nobody has to find and open it again.
 */
export function useOpened(partId: string): [open: boolean, toggle: () => void] {
  const { sessionId } = use(UserContext);
  const key = memoryKey(sessionId, partId);
  const open = useRemembered(opened, key) ?? false;
  return [open, () => opened.set(key, !open)];
}
