/*
 * Fills the schedule store of a service state with generated tasks, whose kind, timing, zone and
 * on/off state each follow from the index by a different modulus.
 */
import { ServiceError } from '../../operation.ts';
import type { ServiceState } from '../../state.ts';
import { schedules } from '../schedules.ts';

export interface ManySchedulesOptions {
  tasks?: number;
}

const HOUR_MS = 60 * 60_000;
const ZONES = ['Asia/Shanghai', 'Europe/Berlin', 'America/New_York', 'Asia/Kolkata'];

/** Adds tasks of all kinds, by default 450, to the account's first project. None of them ever runs. */
export function addManySchedules(
  state: ServiceState,
  { tasks = 450 }: ManySchedulesOptions = {},
): void {
  const [first] = state.projects.values();
  if (!first) throw new ServiceError('NOT_FOUND');

  for (let index = 0; index < tasks; index += 1) {
    const task_id = `t_many_${index}`;
    const at = new Date(state.now() + (index + 1) * HOUR_MS).toISOString();
    // Tasks 0, 3, 6 and so on are off, and those carry no next_run_at.
    const enabled = index % 3 !== 0;
    // Index 8 gives the cron text 8 9 * * 1, 9:08 on Mondays. Every seventh task, from index 6,
    // has a single run_once_at instead, so no cron task falls on weekday 6, Saturday.
    schedules(state).set(task_id, {
      task_id,
      scope: 'project',
      project_id: first.project_id,
      name: `Check ${index + 1}`,
      kind: index % 5 === 4 ? 'script' : 'agent',
      created_via: 'manual',
      ...(index % 7 === 6 ? { run_once_at: at } : { cron: `${index % 60} 9 * * ${index % 7}` }),
      timezone: ZONES[index % ZONES.length]!,
      enabled,
      ...(enabled && { next_run_at: at }),
      created_at: new Date(state.now() - index * HOUR_MS).toISOString(),
      spec: { prompt: 'Look whether all is well', argv: ['node', '--test'] },
    });
  }
}
