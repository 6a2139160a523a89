import { setTimeout as sleepFor } from 'node:timers/promises';
import { inspect } from 'node:util';
import type { Uploads } from '../http/uploads.ts';
import type { OperationHandlers } from '../operation.ts';
import { approvalHandlers } from '../operations/approvals.ts';
import { messageHandlers } from '../operations/messages.ts';
import { queueHandlers } from '../operations/queue.ts';
import { scheduleHandlers } from '../operations/schedules.ts';
import { sideChatHandlers } from '../operations/sideChats.ts';
import { addAttachment } from '../operations/uploads.ts';
import { createAgent, type AgentOptions } from './agent.ts';
import { createProjectTasks } from './projectTasks.ts';
import { tellOfSessions } from './sessionNews.ts';
import { createSideChats } from './sideChats.ts';
import { createTimers } from './timers.ts';

export interface StartOptions extends Pick<AgentOptions, 'state' | 'pace' | 'links' | 'findWork'> {
  uploads: Pick<Uploads, 'keep'>;
  sleep?: AgentOptions['sleep'];
  log?: (line: string) => void;
}

/** The agent of a running service, with the operations that reach it. */
export function startAgent(options: StartOptions) {
  const {
    state,
    uploads,
    pace,
    links,
    findWork,
    sleep = defaultSleep,
    log = console.warn,
  } = options;
  const agent = createAgent({
    state,
    pace,
    links,
    findWork,
    sleep,
    attach: async (sessionId, { bytes, ...upload }) =>
      addAttachment(state, sessionId, await uploads.keep(upload, bytes)),
    report: (error) => log(`a turn failed: ${inspect(error)}`),
  });
  const timers = createTimers({ state, agent, sleep });
  const projectTasks = createProjectTasks({ state, agent, sleep });
  const stopTelling = tellOfSessions(state);
  const sideChats = createSideChats({
    state,
    pace,
    sleep,
    report: (error) => log(`a side chat failed: ${inspect(error)}`),
  });
  const handlers = {
    ...messageHandlers(agent),
    ...queueHandlers(agent),
    ...approvalHandlers(agent),
    ...scheduleHandlers({ timers, projectTasks }),
    ...sideChatHandlers(sideChats),
  } satisfies OperationHandlers;

  return {
    agent,
    sideChats,
    handlers,
    close() {
      agent.close();
      sideChats.expireAll();
      timers.close();
      projectTasks.close();
      stopTelling();
    },
  };
}

async function defaultSleep(ms: number, signal: AbortSignal): Promise<void> {
  await sleepFor(ms, undefined, { signal, ref: false });
}
