import { parseJson } from '@qd/core/json.ts';
import { useEffect, useState } from 'react';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '#app/platform/storage/localStorage.ts';

const keyOf = (sessionId: string) => `qd.navmap.marks:${sessionId}`;

/** The turns that the user has marked, by their keys. They outlive a reload. */
export function useTurnBookmarks(sessionId: string): {
  marks: ReadonlySet<string>;
  toggle: (turnKey: string) => void;
} {
  const [held, setHeld] = useState(() => ({ sessionId, marks: readMarks(sessionId) }));
  let { marks } = held;
  if (held.sessionId !== sessionId) {
    marks = readMarks(sessionId);
    setHeld({ sessionId, marks });
  }

  // Else this window would write over what another one has marked.
  useEffect(() => {
    function adopt({ key }: StorageEvent): void {
      if (key === keyOf(sessionId)) setHeld({ sessionId, marks: readMarks(sessionId) });
    }
    window.addEventListener('storage', adopt);
    return () => window.removeEventListener('storage', adopt);
  }, [sessionId]);

  function toggle(turnKey: string): void {
    const next = new Set(marks);
    if (!next.delete(turnKey)) next.add(turnKey);
    writeLocalStorage(pageLocalStorage(), keyOf(sessionId), JSON.stringify([...next]));
    setHeld({ sessionId, marks: next });
  }
  return { marks, toggle };
}

function readMarks(sessionId: string): ReadonlySet<string> {
  const stored = parseJson(readLocalStorage(pageLocalStorage(), keyOf(sessionId)) ?? '');
  return new Set(Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []);
}
