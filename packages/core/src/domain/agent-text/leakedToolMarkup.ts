import { closesFence, fenceOpener, type Fence } from './fence.ts';

type TagName = 'function_calls' | 'invoke';

const NS = 'antml:';
/** How a tag begins that can stand alone on the line where a streaming answer ends. */
const TAGS = ['<', '</']
  .flatMap((start) => [start, start + NS])
  .flatMap((start) => [`${start}invoke`, `${start}function_calls`]);

const ANY_TAG_LINE = new RegExp(`^ {0,3}</?(?:${NS})?(?:function_calls|invoke)[\\s>]`, 'm');
const OPENING_LINE = new RegExp(`^ {0,3}<(?:${NS})?(function_calls|invoke)[\\s>]`);
const BARE_OPENING = new RegExp(`^ {0,3}<(?:${NS})?function_calls>`);
const LONE_CLOSING_LINE = new RegExp(`^ {0,3}</(?:${NS})?function_calls>\\s*$`);
const CLOSING: Record<TagName, RegExp> = {
  function_calls: new RegExp(`</(?:${NS})?function_calls>`),
  invoke: new RegExp(`</(?:${NS})?invoke>`),
};

export interface StripOptions {
  /** The text is still arriving: hide a block from its first character on, before it is closed. */
  streaming?: boolean;
}

/**
 * Removes tool calls that a model wrote into its answer instead of making them. One empty line
 * stays in place of each. A text without any comes back as the same string.
 */
export function stripLeakedToolMarkup(
  text: string,
  { streaming = false }: StripOptions = {},
): string {
  if (!text.includes('<')) return text;
  const lines = text.split('\n');
  const mayEndInTag = streaming && isPartialToolTag(lines.at(-1) ?? '');
  if (!mayEndInTag && !ANY_TAG_LINE.test(text)) return text;

  const output: string[] = [];
  let hasCut = false;
  /** Nothing but blank lines came since the latest cut. */
  let isAtCut = false;
  let fence: Fence | undefined;

  function cut(): void {
    while (output.at(-1)?.trim() === '') output.pop();
    hasCut = true;
    isAtCut = true;
  }

  function copy(line: string): void {
    if (isAtCut) {
      if (line.trim() === '') return;
      if (output.length > 0) output.push('');
      isAtCut = false;
    }
    output.push(line);
  }

  let position = 0;
  /** Goes on with what a removed tag leaves of a line, or with the line after it. */
  function continueWith(rest: string, at: number): void {
    const isBlank = rest.trim() === '';
    if (!isBlank) lines[at] = rest;
    position = isBlank ? at + 1 : at;
  }

  while (position < lines.length) {
    const line = lines[position] ?? '';
    if (fence !== undefined) {
      if (closesFence(line, fence)) fence = undefined;
      copy(line);
      position += 1;
      continue;
    }
    fence = fenceOpener(line);

    const name = openedTag(line);
    const end = name === undefined ? -1 : findToolMarkupEnd(lines, position, name);
    const isLast = position === lines.length - 1;
    if (name !== undefined && end !== -1) {
      cut();
      continueWith(textAfter(lines[end] ?? '', CLOSING[name]), end);
    } else if (BARE_OPENING.test(line)) {
      // Nothing closes it yet, if ever. The calls below it are found one by one.
      cut();
      continueWith(textAfter(line, BARE_OPENING), position);
    } else if (LONE_CLOSING_LINE.test(line)) {
      cut();
      position += 1;
    } else if (streaming && (name !== undefined || (isLast && isPartialToolTag(line)))) {
      // The rest of the call is still to come.
      cut();
      break;
    } else {
      copy(line);
      position += 1;
    }
  }

  return hasCut ? output.join('\n') : text;
}

/** The line that closes the block opened on line `start`, or -1. */
function findToolMarkupEnd(lines: string[], start: number, name: TagName): number {
  if (CLOSING[name].test(lines[start] ?? '')) return start;

  let fence: Fence | undefined;
  for (let position = start + 1; position < lines.length; position += 1) {
    const line = lines[position] ?? '';
    if (fence !== undefined) {
      if (closesFence(line, fence)) fence = undefined;
      continue;
    }
    fence = fenceOpener(line);
    if (fence !== undefined) continue;
    if (CLOSING[name].test(line)) return position;
    const opened = openedTag(line);
    if (opened === 'function_calls' || (opened === 'invoke' && name === 'invoke')) return -1;
  }
  return -1;
}

/** Whether a line could be the beginning of a tool-call tag that is still arriving. */
function isPartialToolTag(line: string): boolean {
  if (!/^ {0,3}</.test(line)) return false;
  const tag = line.trimStart();
  return TAGS.some(
    (start) => start.startsWith(tag) || (tag.startsWith(start) && !tag.includes('>')),
  );
}

function openedTag(line: string): TagName | undefined {
  return OPENING_LINE.exec(line)?.[1] as TagName | undefined;
}

function textAfter(line: string, tag: RegExp): string {
  const match = tag.exec(line);
  return match === null ? line : line.slice(match.index + match[0].length);
}
