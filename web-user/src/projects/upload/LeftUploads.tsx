import { useEffect, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { ShellFacts } from '#app/feature.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useLatest } from '#kit/ui/index.ts';
import { removeLeftUploads } from './uploadNotes.ts';
import { runTexts as texts } from './view/runTexts.ts';

/** Clears up, at the start, after a page that was killed in the middle of an upload. */
export function LeftUploads({
  shell: { userId },
  children,
}: {
  shell: Pick<ShellFacts, 'userId'>;
  children: ReactNode;
}) {
  const { api } = useAppServices();
  const t = useT();
  const { showToast, projects } = useShellActions();
  const tell = useLatest((names: string[]) => {
    for (const name of names) showToast(t(texts.interrupted, { name }));
    if (names.length > 0) void projects.reload();
  });

  useEffect(() => {
    removeLeftUploads(api, userId)
      .then((names) => tell.current(names))
      // The notes stay, and the next start tries again.
      .catch(() => {});
  }, [api, userId, tell]);
  return children;
}
