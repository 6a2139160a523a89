/*
 * Carries one import from the user's start to the step after it. `start` passes the ids to the
 * host, copies its reports into `progress`, and turns the result into toasts and perhaps a call of
 * `next`, while `skip` aborts the run and goes on at once. Both share the abort signal: once it is
 * set, a run that still settles leaves the toasts, `progress` and `next` alone.
 */
import { useEffect, useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import type { OnboardingHost } from '../onboardingHost.ts';
import { onboardingTexts as texts } from '../onboardingTexts.ts';
import type { ImportCandidateProject } from './importCandidates.ts';
import { countProjectsWithImports } from './importSelection.ts';

export interface ImportProgress {
  done: number;
  total: number;
}

/** Imports sessions, tells what came of it, and goes on unless all of it has failed. */
export function useImportRun(
  host: OnboardingHost,
  projects: readonly ImportCandidateProject[],
  next: () => void,
) {
  const t = useT();
  const toast = useToast();
  const [progress, setProgress] = useState<ImportProgress | null>(null);
  const running = useRef<AbortController>(undefined);
  // Whoever signs out meanwhile takes their sessions along.
  useEffect(() => () => running.current?.abort(), []);

  async function start(ids: readonly string[]): Promise<void> {
    if (!host.importSessions || ids.length === 0) return;
    const run = new AbortController();
    running.current = run;
    setProgress({ done: 0, total: ids.length });
    try {
      const result = await host.importSessions(
        ids,
        (done, total) => {
          if (!run.signal.aborted) setProgress({ done, total });
        },
        run.signal,
      );
      if (run.signal.aborted) return;
      const { ok, failed, text = '' } = result;
      const n = countProjectsWithImports(projects, ok);
      if (n > 0) toast(t(texts.imported, { n }));
      if (failed > 0) toast(t(texts.importFailed, { n: failed, text }), { error: true });
      setProgress(null);
      // With 3 failed and none imported the user stays here and can try again. A result with
      // neither imported nor failed sessions goes on.
      if (ok.length > 0 || failed === 0) next();
    } catch (error) {
      if (run.signal.aborted) return;
      console.warn('[onboarding] 导入出错', error);
      toast(t(texts.importError), { error: true });
      setProgress(null);
    }
  }

  function skip(): void {
    // Aborting first lets the waiting `start` return at its own check, so `next` isn't called
    // twice.
    running.current?.abort();
    host.skipImport?.();
    next();
  }

  return { progress, start, skip };
}
