import { fnv1aHex } from '@qd/core/domain/agent-text/answerChunks.ts';
import { closesFence, fenceOpener, type Fence } from '@qd/core/domain/agent-text/fence.ts';
import { Marked, type Links } from 'marked';

// An answer is shown in pieces, but a link or footnote in one may be defined in another. So the
// definitions of the whole answer are collected first, and every piece gets them.

export interface Footnote {
  /** Counts from 1, in the order in which the text refers to them. */
  n: number;
  /** The first line. */
  text: string;
}

/** The definitions of one answer. Equal keys mean equal definitions. */
export interface MarkdownRefs {
  readonly links: Links;
  readonly footnotes: ReadonlyMap<string, Footnote>;
  /** For the links alone, which change how a text is read. Footnotes only change how it's shown. */
  readonly linksKey: string;
  readonly key: string;
}

export const EMPTY_REFS: MarkdownRefs = Object.freeze({
  links: Object.freeze({}),
  footnotes: new Map(),
  linksKey: '',
  key: '',
});

const FOOTNOTE_DEFINITION = /^ {0,3}\[\^([^[\]\s^]+)\]:[ \t]*(.*)/;
const LINK_DEFINITION = /^ {0,3}\[(?!\^)(?:[^\]\\]|\\.)+\]:/;
const FOOTNOTE_REFERENCE = /\[\^([^[\]\s^]+)\](?!:)/g;

/** Reads definitions and nothing else. */
const plainParser = new Marked();

/**
 * The definitions of an answer. Gives the very object that it gave before while they are the same, so
 * that nothing is drawn again. A line that is still being written defines nothing yet.
 */
export function collectRefs(
  text: string,
  previous: MarkdownRefs = EMPTY_REFS,
  completeLinesOnly = false,
): MarkdownRefs {
  const source = completeLinesOnly ? text.slice(0, text.lastIndexOf('\n') + 1) : text;
  const refs = source.includes(']:') ? readRefs(source) : EMPTY_REFS;
  return refs.key === previous.key ? previous : refs;
}

function readRefs(text: string): MarkdownRefs {
  const linkLines: string[] = [];
  const definitions = new Map<string, string>();
  const referred = new Set<string>();

  for (const line of linesOutsideCode(text)) {
    if (!line.includes('[')) continue;
    const [, id, content = ''] = FOOTNOTE_DEFINITION.exec(line) ?? [];
    if (id !== undefined) {
      if (!definitions.has(id)) definitions.set(id, content.trim());
      continue;
    }
    if (LINK_DEFINITION.test(line)) linkLines.push(line.trim());
    for (const [, reference = ''] of line.matchAll(FOOTNOTE_REFERENCE)) referred.add(reference);
  }
  if (linkLines.length === 0 && definitions.size === 0) return EMPTY_REFS;

  const { links } = plainParser.lexer(linkLines.join('\n\n'));
  const footnotes = numberFootnotes(definitions, referred);
  const linksJson = linkLines.length > 0 ? JSON.stringify(links) : '';
  return {
    links,
    footnotes,
    linksKey: linksJson && keyOf(linksJson),
    key: keyOf(JSON.stringify([linksJson, [...footnotes]])),
  };
}

function* linesOutsideCode(text: string): Generator<string> {
  let fence: Fence | undefined;
  for (const line of text.split('\n')) {
    if (fence) {
      if (closesFence(line, fence)) fence = undefined;
      continue;
    }
    fence = fenceOpener(line);
    if (!fence) yield line;
  }
}

function numberFootnotes(
  definitions: ReadonlyMap<string, string>,
  referred: ReadonlySet<string>,
): Map<string, Footnote> {
  const ids = new Set([...referred, ...definitions.keys()]);
  const footnotes = new Map<string, Footnote>();
  for (const id of ids) {
    const text = definitions.get(id);
    if (text !== undefined) footnotes.set(id, { n: footnotes.size + 1, text });
  }
  return footnotes;
}

function keyOf(json: string): string {
  return `${json.length}:${fnv1aHex(json)}`;
}
