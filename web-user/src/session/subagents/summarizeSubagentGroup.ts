/*
 * Sums up a group of subagents in two short texts, a label and a count. Zero counts are left out
 * of the second, and whatever hasn't ended counts as running.
 */
import { isSubagentEnded, type SubagentStatus } from '@qd/core/timeline/subagents.ts';
import type { Translate } from '#kit/text/useT.ts';
import { subagentTexts as texts } from './subagentTexts.ts';

export interface SubagentGroupSummary {
  allDone: boolean;
  /** What they are: "Started 3 subagents". */
  label: string;
  /** How they stand: "2 done · 1 running". Empty when all are done and well. */
  count: string;
}

export function summarizeSubagentGroup(
  views: readonly { status: SubagentStatus }[],
  t: Translate,
): SubagentGroupSummary {
  const countOf = (status: SubagentStatus) => views.filter((view) => view.status === status).length;
  const total = views.length;
  const running = views.filter(({ status }) => !isSubagentEnded(status)).length;
  const parts = (...counts: (readonly [text: keyof typeof texts, n: number])[]) =>
    counts.flatMap(([text, n]) => (n > 0 ? t(texts[text], { n }) : [])).join(' · ');

  const failed = ['nFailed', countOf('failed')] as const;
  const stopped = ['nStopped', countOf('stopped')] as const;
  // An empty group has nothing running either, but must not pass for done, hence the check of the
  // total.
  if (total > 0 && running === 0) {
    // With three ended and one of them failed, this is "1 failed" and the label says "ended"; with
    // none failed or stopped it is empty and the label says "done".
    const count = parts(failed, stopped);
    return { allDone: true, label: t(texts[count ? 'allEnded' : 'allDone'], { n: total }), count };
  }
  return {
    allDone: false,
    label: t(texts.started, { n: total }),
    count: parts(['nDone', countOf('done')], failed, stopped, ['nRunning', running]),
  };
}
