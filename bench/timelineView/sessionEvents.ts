/*
 * Makes up a session's events without chance or the current time, so equal arguments give equal
 * sessions. Turns are made of steps, and a step's number n decides both its tool calls and its
 * text. As n runs on from turn to turn, the ids built from it stay unique within a session. The
 * same texts also serve for answers that are streamed.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';

// A long session as agents leave it: 40 % answers of 1 to 1.5 KB, half of them Chinese, a third groups
// of 1 to 8 tool calls, and thoughts, messages, results and errors between them.

const STEPS_PER_TURN = 6;

/**
 * There are as many kinds of text as steps in a turn, so a step begins with the same kind in each
 * turn: n = 6 and n = 12 both start with the first.
 */
const PARTS = [
  (n: number) =>
    `重试已经加好：**网络错误和 5xx** 会按退避时间自动重发第 ${n} 次，其他错误仍然立即返回。核心改动在 \`src/net/part-${n}.ts\`，说明见[文档](https://example.com/parts/${n})。这样断线一秒以后，上传会从断开的地方继续，而不会整份重来。`,
  (n: number) =>
    `Retries are in: **network errors and 5xx** are sent again after a pause that grows, while all *other* errors still come back at once. See \`src/net/part-${n}.ts\` for the details, and issue ${n} for why the first attempt waits less than the others do.`,
  (n: number) =>
    `1. Raise the version to ${n}\n2. Run \`npm test\`\n   - unit tests first\n   - then the rest\n3. 通知 https://github.com/tide/api/issues/${n}，然后合并`,
  (n: number) =>
    `| 调用方 | 之前 | 现在 |\n| --- | --- | ---: |\n| 头像上传 ${n} | 断线即失败 | 重试 3 次 |\n| 附件上传 | 从头再传 | 只传缺少的部分 |`,
  (n: number) =>
    `\`\`\`ts\nfor (let attempt = ${n}; ; attempt++) {\n  const answer = await tryPut(part);\n  if (answer.ok) return answer;\n}\n\`\`\``,
  (n: number) => `## Part ${n}\n\n> 旧的断点不再使用，更新后的第一次导入会从头开始。`,
];

/**
 * Adds whole parts until the length is reached, so the text usually ends somewhat beyond it. For n
 * = 6 the default is 1000 + 582 % 500 = 1082 characters.
 */
export function answerText(n: number, length = 1000 + ((n * 97) % 500)): string {
  let text = '';
  for (let part = n; text.length < length; part += 1) {
    text += `${PARTS[part % PARTS.length]?.(part)}\n\n`;
  }
  return text;
}

/** What an agent writes out as one file. */
export function longCode(lines: number): string {
  const code = Array.from({ length: lines }, (_, line) =>
    line % 9 === 0 ? '' : `  const value${line} = await read(part, { at: ${line} });`,
  );
  return `\`\`\`ts\n${code.join('\n')}\n\`\`\``;
}

/**
 * The events of a session with about as many rows. All its turns were stopped, so that they stay
 * unfolded: the most that the list may have to show.
 */
export function sessionEvents(sessionId: string, rowCount: number): PersistedEvent[] {
  const events: PersistedEvent[] = [];
  const add = (type: string, payload: object) => {
    // Numbers start at 1 and have no gaps, and each event is dated one second after the one
    // before.
    const seq = events.length + 1;
    const created_at = new Date(Date.UTC(2026, 0, 1) + seq * 1000).toISOString();
    events.push({ session_id: sessionId, seq, type, payload, created_at });
    return seq;
  };
  // Counts about three rows for a step, 18 for a turn, and rounds up: 500 rows give 28 turns,
  // 50,000 give 2,778.
  const turns = Math.ceil(rowCount / (3 * STEPS_PER_TURN));

  for (let turn = 1; turn <= turns; turn += 1) {
    add('message', {
      role: 'user',
      text: `继续第 ${turn} 步。Go on with step ${turn}.`,
      clientMsgId: `c${turn}`,
    });
    add('status', { status: 'turn_started', turn });
    add('thinking', {
      message_id: `t${turn}`,
      text: 'The token is written after each batch.',
      duration_ms: 5000,
    });
    for (let step = 0; step < STEPS_PER_TURN; step += 1) {
      const n = turn * STEPS_PER_TURN + step;
      // A step has n % 8 + 1 calls: seven for n = 6, eight for n = 7, one for n = 8.
      for (let call = 0; call <= n % 8; call += 1) addCall(add, n, call);
      add('message', { role: 'assistant', message_id: `m${n}`, text: answerText(n) });
    }
    if (turn % 7 === 0) add('error', { code: 'internal', message: 'The step could not finish.' });
    // Places one very long code block near the end, with three more turns behind it. Sessions of
    // fewer than four turns have none.
    if (turn === turns - 3) {
      add('message', { role: 'assistant', message_id: 'code', text: longCode(2000) });
    }
    add('status', { status: 'turn_stopped', turn });
  }
  return events;
}

const TOOLS = ['Read', 'Bash', 'Edit', 'Grep'] as const;

function addCall(add: (type: string, payload: object) => number, n: number, call: number): void {
  const tool = TOOLS[call % TOOLS.length];
  // One call has a huge output of 3,700 lines, 62,900 characters. It is the first call in the
  // third step of turn 3, as 3 * 6 + 2 = 20, so shorter sessions go without it.
  const output = n === 20 && call === 0 ? 'a line of output\n'.repeat(3700) : `ok ${n}`;
  const payload = {
    tool_call_id: `call-${n}-${call}`,
    tool,
    step_id: `step-${n}`,
    input: {
      command: `npm test -- part-${n}`,
      file_path: `src/net/part-${n}.ts`,
      pattern: 'retry',
    },
  };
  // Both events carry the same tool_call_id, which marks them as the start and end of one call.
  // The output comes with the second.
  add('tool', { ...payload, phase: 'started' });
  add('tool', { ...payload, phase: 'finished', output });
}
