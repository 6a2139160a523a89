import { useT } from '../../text/useT.ts';
import type { MarkdownEnv } from '../env.ts';
import { markdownTexts } from '../markdownTexts.ts';
import { filePathOf } from '../safety/filePath.ts';
import { pressProps } from './pressProps.ts';

export interface CodeSpanProps {
  text: string;
  env: MarkdownEnv;
  /** A click then belongs to the link around. */
  inLink: boolean;
}

/** Code within a line. Where it names a file that can be opened, a click opens it. */
export function CodeSpan({ text, env: { openPath, canOpenPath }, inLink }: CodeSpanProps) {
  const t = useT();
  const path = openPath && !inLink ? filePathOf(text) : null;
  if (!openPath || !path || canOpenPath?.(path) === false) return <code>{text}</code>;

  return (
    <code
      className="md-path"
      title={t(markdownTexts.openPath, { path })}
      {...pressProps(() => openPath(path))}
    >
      {text}
    </code>
  );
}
