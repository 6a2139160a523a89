import { useEffect } from 'react';
import { greetingMemory } from './greetingMemory.ts';

const ACTIVITY = ['pointerdown', 'keydown', 'input'] as const;

/** Notes on every page that the user is there, so that a greeting knows how long they were away. */
export function useGreetingActivity(scope: string): void {
  useEffect(() => {
    function note(event: Event): void {
      const isOwn = event.isTrusted && (event.target as Element).closest?.('.app');
      // What the event leads to comes first: a greeting still sees how long it has been.
      if (isOwn) setTimeout(greetingMemory.touch, 0, scope);
    }
    for (const type of ACTIVITY) document.addEventListener(type, note, true);
    return () => {
      for (const type of ACTIVITY) document.removeEventListener(type, note, true);
    };
  }, [scope]);
}
