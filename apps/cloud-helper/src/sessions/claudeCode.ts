import { isRecord, recordOf, textOrEmpty } from '@qd/core/json.ts';
import type { SessionLine } from './sessionFiles.ts';
import type { SessionFacts, SessionTool } from './tools.ts';

/** Its lines hold one message each, beside much that is the tool's own business. */
export const claudeCode: SessionTool = {
  source: 'claude_code',
  folder: '.claude/projects',
  // The tool turns every dot of a folder's path into a dash, so none leads out of here.
  form: /^[^/\\.]+\/[^/\\.]+\.jsonl$/,
  idPrefix: '',

  factsOf(lines, { place }): SessionFacts {
    const messages = lines.flatMap((line) => messageIn(line) ?? []);
    const own = messages.filter(({ isSidechain }) => !isSidechain);
    const said = own.find(({ role, text }) => role === 'user' && text !== '');
    return {
      originalSessionId: place.slice(place.indexOf('/') + 1, -'.jsonl'.length),
      isEmpty: messages.length === 0,
      isInternal: messages.length > 0 && own.length === 0,
      cwd: firstText(lines, 'cwd'),
      title: textOrEmpty(lines.findLast(isSummary)?.summary) || said?.text,
      startedAt: firstText(lines, 'timestamp'),
      updatedAt: firstText(lines.toReversed(), 'timestamp'),
      model: own.findLast(({ model }) => model)?.model,
    };
  },
};

/** What of a line goes into a chat. Undefined for what the tool keeps for itself. */
export function copyOfLine(line: SessionLine, sessionId: string): SessionLine | undefined {
  if (isSummary(line)) return { type: 'summary', summary: line.summary };
  const message = messageIn(line);
  if (!message || message.isSidechain) return undefined;
  const { role, content } = message;
  const { timestamp } = line;
  return { type: role, sessionId, timestamp, message: { role, content: withoutPictures(content) } };
}

function isSummary({ type, summary }: SessionLine): boolean {
  return type === 'summary' && typeof summary === 'string';
}

function messageIn({ type, message, isMeta, isSidechain }: SessionLine) {
  if (!isRecord(message) || type !== message.role || isMeta === true) return undefined;
  const { role, model } = message;
  if (role !== 'user' && role !== 'assistant') return undefined;
  const { content } = message;
  const blocks: unknown[] = Array.isArray(content) ? content : [{ type: 'text', text: content }];
  const text = textOrEmpty(blocks.map(recordOf).find((block) => block.type === 'text')?.text);
  return {
    role,
    content,
    isSidechain: isSidechain === true,
    model: textOrEmpty(model),
    // What a command of the tool has printed.
    text: text.startsWith('<local-command-') ? '' : text,
  };
}

/** Nobody can take a secret out of a picture, so pictures stay on this computer. */
function withoutPictures(content: unknown): unknown {
  if (!Array.isArray(content)) return content;
  return content
    .filter((block) => recordOf(recordOf(block).source).type !== 'base64')
    .map((block: unknown) =>
      isRecord(block) && block.type === 'tool_result'
        ? { ...block, content: withoutPictures(block.content) }
        : block,
    );
}

function firstText(lines: readonly SessionLine[], name: string): string {
  return textOrEmpty(lines.find((line) => textOrEmpty(line[name]) !== '')?.[name]);
}
