import type { TextPair } from '@qd/core/text.ts';
import { intentAction } from '#app/workspace/index.ts';
import { PLUS_MSG } from '../plusTexts.ts';
import type { ReturnTo } from './planReturn.ts';

// Apart from the rest, which loads with the start: the texts of the plan are many.

/** How the button is called that goes on with it. */
export function plusResumeText({
  action,
  intent,
}: Pick<ReturnTo, 'action' | 'intent'>): TextPair | undefined {
  if (intent?.kind === 'github.import') return PLUS_MSG.resumeImport;
  switch (intent ? intentAction(intent) : action) {
    case 'schedule':
      return PLUS_MSG.resumeSchedule;
    case 'project':
      return PLUS_MSG.resumeProject;
    case undefined:
      return undefined;
  }
}
