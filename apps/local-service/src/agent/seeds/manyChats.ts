/*
 * Fills a service state with generated projects and then with chats that point at them. Everything
 * is worked out from the running index and state.now(), without randomness, so the same clock
 * gives the same data. Both loops have to build the project ids in the same way.
 */
import type { SessionState } from '@qd/contracts/session.ts';
import { ServiceError } from '../../operation.ts';
import type { ServiceState } from '../../state.ts';

export interface ManyChatsOptions {
  projects?: number;
  chats?: number;
}

const HOUR_MS = 60 * 60_000;
const WORDS = [
  '订单',
  'prices',
  '图片',
  'search',
  '登录',
  'stock',
  '报表',
  'e-mails',
  '地图',
  'tests',
];
/**
 * One paused, one suspended and 18 idle, so 1 chat in 20 gets each of the first two states.
 */
const STATES: SessionState[] = ['paused', 'suspended', ...Array<SessionState>(18).fill('idle')];

/**
 * Adds what years of daily work leave behind: by default 200 projects with 4,000 empty chats. The
 * projects share the folder of the account's first one.
 */
export function addManyChats(
  state: ServiceState,
  { projects = 200, chats = 4000 }: ManyChatsOptions = {},
): void {
  const [first] = state.projects.values();
  if (!first) throw new ServiceError('NOT_FOUND');
  const { workspace_id, localDir } = first;
  const ago = (hours: number) => new Date(state.now() - hours * HOUR_MS).toISOString();

  for (let index = 0; index < projects; index += 1) {
    const project_id = `p_many_${index}`;
    const name = `${WORDS[index % WORDS.length]} ${index + 1}`;
    const place = index % 10 === 9 ? { run_location: 'local' } : { run_location: 'cloud' };
    // With the defaults, projects are 5,000 to 5,199 hours old and chats 1 to 4,000, so no chat is
    // older than its project.
    const times = { created_at: ago(5000 + index), updated_at: ago(5000 + index) };
    state.projects.set(project_id, {
      ...{ project_id, workspace_id, localDir, name, state: 'ready', sources: [] },
      ...place,
      ...times,
    });
  }
  for (let index = 0; index < chats; index += 1) {
    const at = ago(1 + index);
    // A quarter of the chats belongs to the first projects, as a few are worked on most.
    const home = index % 4 === 0 ? Math.floor(index / 4) % 4 : index % projects;
    // Chats 0, 4, 8 and 12 go to projects 0 to 3 and chat 16 to project 0 again, so at least four
    // projects are needed; chat 205 goes to project 5.
    state.addSession({
      session_id: `s_many_${index}`,
      project_id: `p_many_${home}`,
      workspace_id,
      title: `${WORDS[(index * 7) % WORDS.length]} ${WORDS[(index * 3) % WORDS.length]} ${index + 1}`,
      state: STATES[index % STATES.length]!,
      pinned: index % 400 === 399,
      revision: 1,
      control_epoch: 1,
      last_seq: 0,
      created_at: at,
      updated_at: at,
      last_activity_at: at,
      harness: 'claude_code',
      run_location: 'cloud',
      control_side: 'cloud',
    });
  }
}
