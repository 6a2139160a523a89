import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, useState } from 'react';
import { copyText } from '../../page/clipboard.ts';
import { commonWords } from '../../text/commonWords.ts';
import { cssTimeVar } from '../motion/motion.ts';
import { useIsMounted } from '../useIsMounted.ts';

export type CopyState = 'idle' | 'done' | 'failed';

/** Writes a text to where it is copied. It fails by `false` or an error. */
export type CopyWriter = (text: string) => unknown;

const copyTexts = {
  copyFailed: { zh: '复制失败，请重试', en: 'Couldn’t copy. Try again' },
} satisfies Record<string, TextPair>;

/** What a copy button is called after it has copied. */
export const copyResultTexts = {
  done: commonWords.copied,
  failed: copyTexts.copyFailed,
} satisfies Record<Exclude<CopyState, 'idle'>, TextPair>;

/** Whether the text was written. Nothing is thrown. */
export async function tryCopy(text: string, writer: CopyWriter = copyText): Promise<boolean> {
  try {
    return (await writer(text)) !== false;
  } catch {
    return false;
  }
}

/** How long a copy button shows its result, in milliseconds. */
export function copyResetMs(): number {
  return cssTimeVar('--tv-ar-copied', 1500) || 1500;
}

export interface CopyOptions {
  copy?: CopyWriter;
  resetMs?: number;
}

/** Copies, and remembers for a moment how it went. */
export function useCopy({ copy: writer, resetMs }: CopyOptions = {}) {
  const [state, setState] = useState<CopyState>('idle');
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isMounted = useIsMounted();
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(text: string | (() => string)): Promise<boolean> {
    const copied = await tryCopy(typeof text === 'function' ? text() : text, writer);
    if (!isMounted.current) return copied;
    setState(copied ? 'done' : 'failed');
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setState('idle'), resetMs ?? copyResetMs());
    return copied;
  }

  return { state, copy };
}
