import { fileBaseName } from '@qd/core/domain/subagents/stepLabel.ts';
import type { TurnSource } from '@qd/core/domain/fold/timelineItem.ts';

/** How a source of an answer is shown: a file of the project, or a page of the web. */
export interface SourceView {
  isFile: boolean;
  /** The path of a file, else the address. */
  url: string;
  title: string;
  /** Stands for its icon. */
  letter: string;
  /** The folder of a file, empty at the project's root; else the host. */
  place: string;
}

export function sourceView({ kind, url = '', title = '' }: TurnSource): SourceView {
  const isFile = kind === 'file';
  const place = isFile ? url.slice(0, Math.max(0, url.lastIndexOf('/'))) : hostOf(url);
  const name = isFile ? fileBaseName(url) : place;
  const [letter = '·'] = name.trim() || title.trim();
  return { isFile, url, title: title || name || url, letter: letter.toUpperCase(), place };
}

function hostOf(url: string): string {
  return URL.parse(url)?.hostname.replace(/^www\./, '') ?? '';
}
