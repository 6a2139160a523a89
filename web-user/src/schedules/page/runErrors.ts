import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { useEffect, useRef, useState } from 'react';
import { needsRunErrorCheck, runErrorFromEvents } from '../runs.ts';

const MAX_CHECKED_RUNS = 10;
const PAGE_SIZE = 200;
const MAX_PAGES = 5;

/** The errors on which runs ended that the service counts as done, by run. Each run is read once. */
export function useRunErrors(
  call: ApiClient['call'],
  task: ScheduleTask,
  runs: readonly ScheduleRun[],
): Readonly<Record<string, string>> {
  const [errors, setErrors] = useState<Readonly<Record<string, string>>>({});
  const asked = useRef(new Set<string>());

  useEffect(() => {
    for (const run of runs.slice(0, MAX_CHECKED_RUNS)) {
      const { run_id, session_id } = run;
      if (!session_id || !needsRunErrorCheck(task, run) || asked.current.has(run_id)) continue;
      asked.current.add(run_id);
      findRunError(call, session_id).then(
        (error) => error && setErrors((held) => ({ ...held, [run_id]: error })),
        // Nobody can tell, so the service's word stands.
        () => undefined,
      );
    }
  }, [call, task, runs]);
  return errors;
}

/** Reads on until the first turn has ended. */
export async function findRunError(
  call: ApiClient['call'],
  session_id: string,
): Promise<string | null> {
  const events: PersistedEvent[] = [];
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const since_seq = Math.max(0, ...events.map(({ seq }) => seq));
    const request = { session_id, since_seq, limit: PAGE_SIZE };
    const { messages } = await call('messaging.FetchMessages', request);
    events.push(...messages);
    const error = runErrorFromEvents(events);
    if (error !== undefined || messages.length < PAGE_SIZE) return error ?? null;
  }
  return null;
}
