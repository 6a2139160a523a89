import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import {
  detectHarnesses,
  detectionError,
  lastDetection,
  localRunAvailability,
  type HarnessDetection,
} from './harnessDetection.ts';

export interface HarnessDetect {
  /** Unset while they are looked for, null when that failed or there is no program. */
  detect: HarnessDetection | null | undefined;
  error?: TextPair;
  retry: () => void;
}

/** The agents on this computer. A view that opens again begins with what was known last. */
export function useHarnessDetect(helper: HelperPort | undefined): HarnessDetect {
  const [attempt, setAttempt] = useState(0);
  const [known, setKnown] = useState<Known>();

  useEffect(() => {
    if (!helper) return undefined;
    let isGone = false;
    void detectHarnesses(helper, { force: attempt > 0 }).then((detect) => {
      if (!isGone) setKnown({ helper, attempt, detect });
    });
    return () => {
      isGone = true;
    };
  }, [helper, attempt]);

  let detect: HarnessDetect['detect'] = null;
  if (helper && known?.helper === helper && known.attempt === attempt) detect = known.detect;
  else if (helper) detect = attempt === 0 ? lastDetection(helper) : undefined;
  return {
    detect,
    error: detect === null ? detectionError(helper) : undefined,
    retry: () => setAttempt(attempt + 1),
  };
}

interface Known {
  helper: HelperPort;
  attempt: number;
  detect: HarnessDetection | null;
}

/** Whether the agent can run on this computer, as far as is known: true while that is found out. */
export function useLocalRunReady(
  helper: HelperPort | undefined,
  enabled: boolean,
  harness: string | undefined,
): boolean {
  const { detect } = useHarnessDetect(enabled ? helper : undefined);
  if (!enabled || !helper) return false;
  return detect === undefined || !localRunAvailability(detect, harness).why;
}
