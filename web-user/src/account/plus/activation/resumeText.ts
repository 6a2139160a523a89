import type { TextPair } from '@qd/core/text.ts';
import { intentAction } from '#app/workspace/index.ts';
import { plusTexts } from '../plusTexts.ts';
import type { ReturnTo } from './planReturn.ts';

// Apart from the rest, which loads with the start: the texts of the plan are many.

/** How the button is called that goes on with it. */
export function plusResumeText({
  action,
  intent,
}: Pick<ReturnTo, 'action' | 'intent'>): TextPair | undefined {
  if (intent?.kind === 'github.import') return plusTexts.resumeImport;
  switch (intent ? intentAction(intent) : action) {
    case 'schedule':
      return plusTexts.resumeSchedule;
    case 'project':
      return plusTexts.resumeProject;
    case undefined:
      return undefined;
  }
}
