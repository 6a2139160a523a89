import { useEffect } from 'react';
import { useLatest, type DialogForm } from '#kit/ui/index.ts';
import { createPageMemory, useRemembered } from '../pageMemory.ts';
import { useTyped } from './useTyped.ts';

export interface Form<Values extends object> extends DialogForm {
  /** What is stored by now, and over it what the user has changed. */
  values: Values;
  changes: Partial<Values>;
  change: (changes: Partial<Values>) => void;
  /**
   * Sends what stands there, and lets go of it once that has succeeded: what was typed since then stays.
   * Tells whether it has. It hasn't when `send` throws or answers `false`.
   */
  save: (send: (values: Values) => Promise<unknown>) => Promise<boolean>;
  /** Why the last one wasn't saved. */
  error: unknown;
}

interface Attempt {
  isSaving: boolean;
  error: unknown;
}

/** The last one to save each form. On a dead line, the user may have left it meanwhile. */
const attempts = createPageMemory<Attempt>();
const NO_ATTEMPT: Attempt = { isSaving: false, error: undefined };

/**
 * A form that outlives its view, as all that is typed does. It remembers the user's changes alone: what
 * others change meanwhile shows at once, and is never written back. Fields that may hold a secret are
 * named, and never leave the page.
 */
export function useForm<Values extends object>(
  key: string,
  stored: Values,
  secrets: readonly (keyof Values & string)[] = [],
): Form<Values> {
  type Changes = Partial<Values>;
  const [plain, setPlain] = useTyped<Changes>(key);
  const [secret, setSecret] = useTyped<Changes>(`page:${key}`);
  const { isSaving, error } = useRemembered(attempts, key) ?? NO_ATTEMPT;
  const typed: Changes = { ...plain, ...secret };
  const changes = changesOf(typed, stored);
  const values = { ...stored, ...changes };

  function change(more: Changes): void {
    const { changed, hidden } = split(more, secrets);
    const add = (some: Changes) => (held?: Changes) => changesOf({ ...held, ...some }, stored);
    setPlain(add(changed));
    if (secrets.length > 0) setSecret(add(hidden));
  }

  // A change ends once it is stored, whoever has made it. Another window may know less by now, and ends
  // nothing that is typed here.
  const endStored = useLatest(() => {
    if (Object.keys(typed).length > Object.keys(changes).length) change({});
  });
  const nowStored = JSON.stringify(stored);
  useEffect(() => endStored.current(), [endStored, nowStored]);

  async function save(send: (values: Values) => Promise<unknown>): Promise<boolean> {
    if (isSaving) return false;
    attempts.set(key, { isSaving: true, error: undefined });
    try {
      const isRefused = (await send(values)) === false;
      attempts.delete(key);
      if (isRefused) return false;
    } catch (failure) {
      attempts.set(key, { isSaving: false, error: failure });
      return false;
    }
    const typedSince = (held: Changes = {}) => {
      const since = changesOf(held, changes);
      return Object.keys(since).length > 0 ? since : undefined;
    };
    setPlain(typedSince);
    setSecret(typedSince);
    return true;
  }

  function discard(): void {
    setPlain(undefined);
    setSecret(undefined);
    attempts.delete(key);
  }

  const isChanged = Object.keys(changes).length > 0;
  return { values, changes, isChanged, change, save, discard, isSaving, error };
}

/** What is other than in the second record. */
function changesOf<Values extends object>(
  values: Partial<Values>,
  from: Partial<Values>,
): Partial<Values> {
  const isOther = ([name, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(from[name as keyof Values]);
  return Object.fromEntries(Object.entries(values).filter(isOther)) as Partial<Values>;
}

/** Takes apart what may be written down and what mustn't. */
function split<Values extends object>(values: Partial<Values>, secrets: readonly string[]) {
  const entries = Object.entries(values);
  const pick = (isSecret: boolean) =>
    Object.fromEntries(entries.filter(([name]) => secrets.includes(name) === isSecret));
  return { changed: pick(false) as Partial<Values>, hidden: pick(true) as Partial<Values> };
}
