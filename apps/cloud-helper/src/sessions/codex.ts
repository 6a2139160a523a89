import { isRecord, recordOf, textOrEmpty } from '@qd/core/json.ts';
import type { Redactor } from './redactor.ts';
import type { SessionLine } from './sessionFiles.ts';
import type { SessionFacts, SessionTool } from './tools.ts';
import { createTranscript, type Transcript, type TranscriptEvent } from './transcript.ts';

/** Its lines hold `payload`s of several types: what was said, thought and done, one after another. */
export const codex: SessionTool = {
  source: 'codex',
  folder: '.codex/sessions',
  form: /^\d{4}\/\d{2}\/\d{2}\/[A-Za-z0-9_-][A-Za-z0-9._-]*\.jsonl$/,
  idPrefix: 'cx:',

  factsOf(lines, { place }): SessionFacts {
    const about = recordOf(lines.find(({ type }) => type === 'session_meta')?.payload);
    const context = recordOf(lines.findLast(({ type }) => type === 'turn_context')?.payload);
    const heard = lines.flatMap((line) => heardIn(line) ?? []);
    return {
      originalSessionId: textOrEmpty(about.id) || place.slice(11, -'.jsonl'.length),
      isEmpty: heard.length === 0,
      // The tool's own reviews and subagents name what has started them.
      isInternal: isRecord(about.source),
      cwd: textOrEmpty(about.cwd) || textOrEmpty(context.cwd),
      title: heard[0],
      startedAt: textOrEmpty(about.timestamp) || textOrEmpty(lines[0]?.timestamp),
      updatedAt: textOrEmpty(lines.at(-1)?.timestamp),
      model: textOrEmpty(context.model),
    };
  },
};

/** The session as the log of a chat, without secrets. */
export async function readTranscript(
  lines: AsyncIterable<SessionLine>,
  redactor: Redactor,
): Promise<TranscriptEvent[]> {
  const transcript = createTranscript(redactor);
  for await (const line of lines) {
    transcript.setTime(textOrEmpty(line.timestamp));
    const text = heardIn(line);
    if (text !== undefined) transcript.hear(text);
    else if (line.type === 'response_item') addItem(transcript, recordOf(line.payload));
  }
  return transcript.end();
}

/** What the user has written. The tool puts notes of its own in the same place, each within a tag. */
function heardIn({ type, payload }: SessionLine): string | undefined {
  const { type: kind, role, content } = recordOf(payload);
  if (type !== 'response_item' || kind !== 'message' || role !== 'user') return undefined;
  const texts = textsIn(content).filter(
    (text) => !/^\s*<([a-z_]+)>[^]*<\/\1>\s*$|^# AGENTS\.md instructions/i.test(text),
  );
  return texts.length > 0 ? texts.join('\n\n') : undefined;
}

/** What the agent has said, thought or done, or what a tool has answered it. */
function addItem(transcript: Transcript, item: Record<string, unknown>): void {
  const id = textOrEmpty(item.call_id);
  switch (item.type) {
    case 'message':
      if (item.role !== 'assistant') return;
      for (const text of textsIn(item.content)) transcript.say(text);
      return;
    case 'reasoning':
      for (const text of textsIn(item.summary)) transcript.think(text);
      return;
    case 'function_call':
    case 'custom_tool_call': {
      const input = item.arguments ?? item.input;
      const fields = recordOf(input);
      const hasFields = Object.keys(fields).length > 0;
      return transcript.callTool(id, textOrEmpty(item.name), hasFields ? fields : { input });
    }
    case 'function_call_output':
    case 'custom_tool_call_output': {
      const { output = item.output, metadata } = recordOf(item.output);
      const text = Array.isArray(output) ? textsIn(output).join('\n') : textOrEmpty(output);
      const isFailed = (recordOf(metadata).exit_code ?? 0) !== 0;
      return transcript.answerTool({ id, output: text, isFailed });
    }
    default:
  }
}

function textsIn(content: unknown): string[] {
  const pieces: unknown[] = Array.isArray(content) ? content : [];
  return pieces.map((piece) => textOrEmpty(recordOf(piece).text)).filter(Boolean);
}
