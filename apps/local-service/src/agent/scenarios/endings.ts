import { say, status, turn, type ScenarioEvent } from '../scenario.ts';

/** Turns that don't come to their end: stopped, interrupted, failed. */
export const endings = [
  ...(
    [undefined, 'user_stopped', 'runner_upgrade', 'shutdown', 'machine_revoked'] as const
  ).flatMap((reason) => turn(work(), status({ status: 'turn_stopped', reason }, { afterMs: 800 }))),
  ...(
    [
      undefined,
      'runner_upgrade',
      'shutdown',
      'runner_restarted',
      'lost',
      'planned_offline',
      'start_failed',
    ] as const
  ).flatMap((reason) =>
    turn(work(), status({ status: 'run_interrupted', reason }, { afterMs: 800 })),
  ),
  ...turn(work(), status({ status: 'run_failed' }, { afterMs: 800 })),
  fallAsleep(),
];

/** The cloud server goes to sleep. The next message wakes it. */
export const sleep = [
  ...turn(
    say({
      zh: '这一轮没有别的事了。云主机马上休眠，发下一条消息就会醒来。',
      en: 'That’s all for now. The cloud server goes to sleep in a moment; your next message wakes it.',
    }),
    status({ status: 'turn_completed' }),
  ),
  fallAsleep(),
];

/** The computer that runs the task goes offline and comes back. */
export const offline = [
  ...turn(
    work(),
    status(
      { status: 'turn_stopped', reason: 'helper_offline' },
      {
        afterMs: 800,
        session: {
          state: 'paused',
          pause_reason: 'helper_offline',
          auto_resume_on_reconnect: true,
        },
      },
    ),
  ),
  status({ status: 'local_exec_reconnected' }, { afterMs: 4_000 }),
  ...turn(
    say({
      zh: '电脑已重新连接，剩下的两个文件也处理完了。',
      en: 'The computer is back, and the last two files are done as well.',
    }),
  ),
];

/** Between turns this status says that the session sleeps. */
function fallAsleep(): ScenarioEvent {
  return status(
    { status: 'run_interrupted', reason: 'planned_offline' },
    { afterMs: 2_000, session: { state: 'suspended', suspend_reason: 'planned_offline' } },
  );
}

function work(): ScenarioEvent {
  return say({ zh: '正在逐个处理文件…', en: 'Going through the files one by one…' });
}
