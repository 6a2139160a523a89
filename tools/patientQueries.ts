import { act, configure, getConfig } from '@testing-library/react';
import { unstable_IdlePriority, unstable_scheduleCallback } from 'scheduler';
import { PATIENCE_MS } from './patientWaits.ts';

const usual = getConfig();
configure({
  asyncUtilTimeout: PATIENCE_MS,
  // What was just said by ear stands in the page a second time.
  defaultIgnore: 'script, style, .announced *',
  // What a test waits for is there before its effects have run, which on a busy machine can take a
  // while: without them the page would miss the test's next step.
  async asyncWrapper(wait) {
    const found = await usual.asyncWrapper(wait);
    await new Promise<void>((resolve) => {
      unstable_scheduleCallback(unstable_IdlePriority, () => resolve());
    });
    await act(async () => {});
    return found;
  },
});
