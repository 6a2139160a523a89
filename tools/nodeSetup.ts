import { forgetServiceTime } from '@qd/browser/serviceClock.ts';
import { initI18n } from '@qd/web-user/kit/text/language.ts';
import { afterEach, vi } from 'vitest';

// Files share their modules, so what a test changes there would reach the next.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  forgetServiceTime();
  initI18n({ initial: 'zh' });
});
