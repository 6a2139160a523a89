import type { SessionState } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { statesInNeed } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';

export const ACTIVITY_TIME_FILTERS = [
  { value: '24h', label: { zh: '最近 24 小时', en: 'Last 24h' }, hours: 24 },
  { value: '72h', label: { zh: '最近 72 小时', en: 'Last 72h' }, hours: 72 },
  { value: '7d', label: { zh: '最近 7 天', en: 'Last 7 days' }, hours: 168 },
  { value: 'all', label: { zh: '全部时间', en: 'All time' }, hours: Infinity },
] as const satisfies readonly { value: string; label: TextPair; hours: number }[];

/** Without states, a filter lets every session through. */
export const ACTIVITY_STATE_FILTERS = [
  { value: 'all', label: commonWords.all, states: [] },
  {
    value: 'active',
    label: { zh: '进行中', en: 'Running' },
    states: ['queued', 'starting', 'running', 'remote'],
  },
  { value: 'waiting', label: { zh: '等你批准', en: 'Needs approval' }, states: statesInNeed },
  {
    value: 'done',
    label: { zh: '已完成', en: 'Done' },
    states: ['idle', 'suspended'],
  },
  { value: 'archived', label: commonWords.archived, states: ['archived'] },
] as const satisfies readonly {
  value: string;
  label: TextPair;
  states: readonly SessionState[];
}[];

export const ALL_PROJECTS = 'all';

/** What the user has chosen to see. */
export interface ActivityFilters {
  /** How far back. */
  hours: number;
  states: readonly SessionState[];
  /** A project's id, or `ALL_PROJECTS`. */
  project: string;
  /** Part of the title. */
  query: string;
}

export interface ChosenFilters {
  time: (typeof ACTIVITY_TIME_FILTERS)[number];
  state: (typeof ACTIVITY_STATE_FILTERS)[number];
  project: string;
}

/** Reads the filters from the page's address. What they don't know counts as not chosen. */
export function readFilters(
  address: URLSearchParams,
  /** Absent while they load: the address may be right. */
  projects: readonly { project_id: string }[] | undefined,
): ChosenFilters {
  const [time, state, project] = ['time', 'state', 'project'].map((name) => address.get(name));
  const hasProject = !projects || projects.some(({ project_id }) => project_id === project);
  return {
    time: ACTIVITY_TIME_FILTERS.find(({ value }) => value === time) ?? ACTIVITY_TIME_FILTERS[2],
    state: ACTIVITY_STATE_FILTERS.find(({ value }) => value === state) ?? ACTIVITY_STATE_FILTERS[0],
    project: (hasProject && project) || ALL_PROJECTS,
  };
}

const MAX_QUERY_LENGTH = 100;

/** What is asked for of a text that the user typed. A character is never cut in two. */
export function queryOf(text: string): string {
  return Array.from(text.trim()).slice(0, MAX_QUERY_LENGTH).join('');
}
