import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { translate } from '#kit/text/language.ts';
import type { QueueActions, QueueFailure, QueueOpResult } from './queueActions.ts';
import { queueTexts } from './queueTexts.ts';
import { isNotSteerable } from './steering.ts';

export interface QueueRunnerOptions extends Pick<QueueActions, 'onFail'> {
  onNotice: (text: string) => void;
}

/** Runs what the user does in the tray, and reports how it fails. */
export type RunInQueue = (
  /** The message, or another name of what is done. */
  key: string,
  label: TextPair,
  operation: () => Promise<QueueOpResult>,
) => Promise<boolean>;

export function useQueueRunner({ onNotice, onFail }: QueueRunnerOptions) {
  /** What was begun last and goes on. */
  const [busyKey, setBusyKey] = useState<string>();
  /** Messages that could not steer. They go out by themselves. */
  const [deferred, setDeferred] = useState<ReadonlySet<string>>(new Set());

  const run: RunInQueue = async (key, label, operation) => {
    setBusyKey(key);
    const result = await operation();
    setBusyKey((current) => (current === key ? undefined : current));
    if (!result.ok) report(key, label, operation, result);
    return result.ok;
  };

  function report(
    key: string,
    label: TextPair,
    operation: () => Promise<QueueOpResult>,
    failure: QueueFailure,
  ): void {
    if (failure.gone) onNotice(translate(queueTexts.gone));
    else if (isNotSteerable(failure.cause)) {
      setDeferred((before) => new Set(before).add(key));
      onNotice(translate(failure.error));
    } else {
      onFail(label, failure, async () => {
        const again = await operation();
        if (!again.ok) throw again.cause ?? new Error(translate(again.error));
      });
    }
  }

  return { busyKey, deferred, run };
}
