import type { Language } from '@qd/core/text.ts';
import { createContext, useContext, type ReactNode } from 'react';
import type { Highlighter } from '../highlight/createHighlighter.ts';
import type { HighlightLine } from '../highlight/highlightLine.ts';

/** What the screen around a text lends it. Each ability that is missing leaves plain text or a link. */
export interface MarkdownEnv {
  /** `external`: the user held the key that opens a link outside the app. */
  openLink?: (url: string, options: { external: boolean }) => void;
  /** Whether `openLink` also takes this address, which names no host. Others lead nowhere in the app. */
  isAppLink?: (url: string) => boolean;
  linkMenu?: (url: string, at: { x: number; y: number; target: HTMLElement }) => void;
  /** Finds an image that the text names by a path. */
  resolveImage?: (path: string) => string | null | Promise<string | null>;
  openImage?: (url: string, alt: string) => void;
  openPath?: (path: string) => void;
  canOpenPath?: (path: string) => boolean;
  highlighter?: Pick<Highlighter, 'peekCode' | 'code' | 'cancel'>;
  /** Shows links to well-known sites as chips. `repo`: the project's own repository, as owner/name. */
  linkRefs?: { lang: Language; repo?: string };
  /** Draws code blocks in place of `PlainCodeBlock`, which it may use. */
  renderCode?: (block: CodeBlockProps) => ReactNode;
  /** How many levels headings go down, so that they fit below the page's own. One by default. */
  headingShift?: number;
}

export interface CodeBlockProps {
  /** May be empty. */
  lang: string;
  code: string;
  /** False while the end has not arrived. */
  complete: boolean;
  /** Null: plain text. */
  lines: readonly HighlightLine[] | null;
}

const MarkdownEnvContext = createContext<MarkdownEnv>({});

/** Reaches all Markdown below it. Give it the same object while nothing has changed. */
export const MarkdownEnvProvider = MarkdownEnvContext.Provider;

export function useMarkdownEnv(): MarkdownEnv {
  return useContext(MarkdownEnvContext);
}
