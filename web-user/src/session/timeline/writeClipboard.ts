import { useCallback } from 'react';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { tryCopy } from '#kit/ui/index.ts';

export type WriteClipboard = (text: string) => Promise<boolean>;

/** By which every copy button of a transcript writes. It never throws, and says whether it worked. */
export function useWriteClipboard(): WriteClipboard {
  const { clipboard } = usePlatform();
  return useCallback((text) => tryCopy(text, (copied) => clipboard.writeText(copied)), [clipboard]);
}
