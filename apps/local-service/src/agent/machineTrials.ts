import { setTimeout as sleep } from 'node:timers/promises';
import type { MachineOp, MachineTools } from '@qd/contracts/machineSocket.ts';
import type { ToolResult } from '../machines/machineLinks.ts';
import { textOf, type RunTool } from './machineFiles.ts';
import { say, think, type ScenarioEvent, type TextPair } from './scenario.ts';

type Trial = (run: RunTool, text: string) => AsyncGenerator<ScenarioEvent>;

/** What the agent does on the user's machine for a word in the message. What comes of it is real. */
const TRIALS: Readonly<Record<string, Trial>> = {
  '#run-long': (run) =>
    tryCommand(run, 'for step in $(seq 60); do echo "Step $step of 60"; sleep 1; done'),
  '#run-fails': (run) => tryCommand(run, 'echo "Looking for the tests"; ls tests-that-are-missing'),
  '#run-output': (run) => tryCommand(run, 'yes "One line of very many" | head -c 5000000'),
  '#run-secret': (run) => tryCommand(run, 'cat ~/.ssh/config'),
  '#run-outside': (run) => tryFile(run, '/etc/hosts'),
  '#run-background': tryBackground,
  /** The command stands behind the word. */
  '#run': (run, text) => tryCommand(run, text.slice(text.indexOf('#run') + 4).trim()),
};

export function findMachineTrial(text: string): Trial | undefined {
  const word = text.match(/#[\w-]+/g)?.find((found) => Object.hasOwn(TRIALS, found));
  return word === undefined ? undefined : TRIALS[word];
}

async function* tryCommand(run: RunTool, command: string): AsyncGenerator<ScenarioEvent> {
  yield think(texts.plan, 600);
  const result = yield* use(run, 'exec', { command });
  yield say(texts.ends[result.status]);
}

async function* tryFile(run: RunTool, path: string): AsyncGenerator<ScenarioEvent> {
  yield think(texts.plan, 600);
  const result = yield* use(run, 'read', { path });
  yield say(texts.ends[result.status]);
}

async function* tryBackground(run: RunTool): AsyncGenerator<ScenarioEvent> {
  yield think(texts.plan, 600);
  const command = 'for step in $(seq 600); do date; sleep 1; done';
  const { output, status } = yield* use(run, 'exec', { command, background: true });
  const { shell_id } = output ?? {};
  if (shell_id === undefined) return yield say(texts.ends[status]);
  await sleep(2_000, undefined, { ref: false });
  yield* use(run, 'bash_output', { shell_id });
  yield say(texts.background);
}

const TOOL_NAMES = { exec: 'Bash', read: 'Read', bash_output: 'BashOutput' } as const;

/** Of what a command prints, the end is shown while it runs. */
const SHOWN_LENGTH = 4_000;
const SHOW_INTERVAL_MS = 1_000;

/** Calls a tool and tells about it: what it was asked, what it prints, what came of it. */
async function* use<Op extends MachineOp & keyof typeof TOOL_NAMES>(
  run: RunTool,
  op: Op,
  input: MachineTools[Op]['input'],
): AsyncGenerator<ScenarioEvent, ToolResult<Op>> {
  const call = { tool_call_id: op, tool: TOOL_NAMES[op] };
  const path = 'path' in input ? input.path : undefined;
  yield { type: 'tool', payload: { ...call, phase: 'started', input, path } };

  let printed = '';
  const running = run(op, input, (text) => {
    printed = (printed + text).slice(-SHOWN_LENGTH);
  });
  const isDone = running.then(() => true);
  for (let shown = ''; !(await Promise.race([isDone, intervalPasses()]));) {
    if (printed === shown) continue;
    shown = printed;
    yield { type: 'tool', payload: { ...call, phase: 'output', output: shown }, afterMs: 0 };
  }

  const result = await running;
  const { output } = result;
  const exit_code = (output && 'exit_code' in output && output.exit_code) || undefined;
  // A command that ran to its end has an output, also when it has failed.
  const phase = result.status === 'succeeded' || exit_code ? 'finished' : 'failed';
  const text =
    output && 'data' in output ? Buffer.from(output.data, 'base64').toString() : textOf(result);
  yield { type: 'tool', payload: { ...call, phase, output: text, exit_code } };
  return result;
}

async function intervalPasses(): Promise<false> {
  await sleep(SHOW_INTERVAL_MS, undefined, { ref: false });
  return false;
}

const texts = {
  plan: {
    zh: '这一步要在用户的电脑上执行，先做再看结果。',
    en: 'This has to happen on the user’s computer. I’ll do it and look at the result.',
  },
  background: {
    zh: '命令在你的电脑上继续在后台运行，最多十分钟。可以在执行记录里停止它。',
    en: 'The command goes on in the background on your computer, for ten minutes at most. You can stop it in the execution log.',
  },
  ends: {
    succeeded: {
      zh: '在你的电脑上做完了，结果在上面。',
      en: 'Done on your computer. The result is above.',
    },
    failed: {
      zh: '在你的电脑上没有成功，原因在上面。',
      en: 'That failed on your computer. The reason is above.',
    },
    timed_out: {
      zh: '命令太久没有结束，已经停止。',
      en: 'The command took too long and was stopped.',
    },
    cancelled: {
      zh: '你停止了这一步，我不再继续。',
      en: 'You stopped this step, so I left it there.',
    },
    interrupted: {
      zh: '这一步在你的电脑上中断了。',
      en: 'This step was interrupted on your computer.',
    },
    denied: {
      zh: '这一步没有得到允许，所以没有做。',
      en: 'This step wasn’t allowed, so I didn’t do it.',
    },
  } satisfies Record<ToolResult['status'], TextPair>,
};
