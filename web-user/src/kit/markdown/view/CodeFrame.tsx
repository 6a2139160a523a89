import { useCoarsePointer } from '../../ui/index.ts';
import type { CodeBlockProps } from '../env.ts';
import { CodeCopy } from './CodeCopyButton.tsx';
import { PlainCodeBlock } from './PlainCodeBlock.tsx';

export interface CodeFrameProps extends CodeBlockProps {
  /** Names the block for those who can't see it. */
  label: string;
}

/**
 * A block of code on a card, with its language. A complete one takes part in `useCodeCopy` and can be
 * reached by keyboard.
 */
export function CodeFrame({ label, ...block }: CodeFrameProps) {
  const isTouch = useCoarsePointer();
  const copyable = { 'data-copy': '', tabIndex: 0, role: 'group', 'aria-label': label };
  return (
    <div className="md-code" {...(block.complete && copyable)}>
      {block.lang && <header>{block.lang}</header>}
      <PlainCodeBlock {...block} />
      {isTouch && block.complete && <CodeCopy />}
    </div>
  );
}
