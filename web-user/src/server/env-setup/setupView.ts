import type { UploadReport } from '@qd/contracts/upload.ts';
import { localeOf } from '@qd/core/language.ts';
import type { Language } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import { wholeSeconds, type EnvSetupState } from './envSetup.ts';
import { chatTexts as texts } from './envSetupTexts.ts';
import type { EnvReviewForm } from './review/index.ts';
import { envWizardState, missingValueRows } from './setupRules.ts';

// What the page shows of the state it holds.

export interface SetupStep {
  label: string;
  state: 'done' | 'run' | 'fail';
}

/** Whether the service is at work: it drafts, or runs the setup. */
function isWorking({ project, recommendedMs, error }: EnvSetupState): boolean {
  const wizard = envWizardState(project ?? {});
  return wizard === 'running' || (wizard === 'draft' && !recommendedMs && error === undefined);
}

export function setupSteps(
  { project, definition, report, error }: EnvSetupState,
  t: Translate,
  language: Language,
): SetupStep[] {
  const wizard = envWizardState(project ?? {});
  const isDrafted = definition !== undefined || wizard !== 'draft';
  const isSetUp = wizard === 'ready' || wizard === 'published';
  const steps: (SetupStep | false)[] = [
    isDrafted && { label: t(texts.stepDraft), state: 'done' },
    isDrafted && report !== undefined && { label: uploadLabel(report, t, language), state: 'done' },
    wizard === 'running' && { label: t(texts.stepRun), state: 'run' },
    isSetUp && { label: t(texts.stepPassed), state: 'done' },
    wizard === 'failed' && { label: t(texts.stepFailed), state: 'fail' },
    isSetUp && { label: t(texts.stepSave), state: 'done' },
    !isDrafted && error === undefined && { label: t(texts.stepDraft), state: 'run' },
  ];
  return steps.filter((step) => step !== false);
}

function uploadLabel(
  { included_files = 0, excluded = [] }: UploadReport,
  t: Translate,
  language: Language,
): string {
  const kinds = excluded.map(({ rule }) => {
    if (rule === 'node_modules') return rule;
    return rule === 'env_file' ? '.env' : t(texts.sensitiveFiles);
  });
  const list = [...new Set(kinds)].join(t(texts.listComma));
  return t(texts.stepUpload, {
    n: included_files.toLocaleString(localeOf(language)),
    skipped: list && t(texts.skipped, { list }),
  });
}

export interface WorkTime {
  isWorking: boolean;
  startMs?: number;
  endMs?: number;
}

export function workTime(state: EnvSetupState): WorkTime {
  const working = isWorking(state);
  const { openedMs, recommendedMs, run, project } = state;
  if (envWizardState(project ?? {}) === 'draft') {
    return { isWorking: working, startMs: openedMs, endMs: recommendedMs };
  }
  const startMs = run.startMs ?? (working ? openedMs : undefined);
  return { isWorking: working, startMs, endMs: run.endMs };
}

export function workText(time: WorkTime, nowMs: number, t: Translate): string {
  const { isWorking: working, startMs, endMs } = time;
  const hasTime = startMs !== undefined && (working || endMs !== undefined);
  if (!hasTime) return t(working ? texts.working : texts.done);
  const sec = wholeSeconds(startMs, endMs ?? nowMs);
  return t(working ? texts.workingFor : texts.workedFor, { sec });
}

/** What the setup still wants from the user. */
export function needText({ secrets, vars }: EnvReviewForm, t: Translate): string {
  const counts = [
    { n: missingValueRows(secrets).length, text: texts.nSecrets },
    { n: missingValueRows(vars).length, text: texts.nVars },
  ];
  const list = counts.flatMap(({ n, text }) => (n > 0 ? t(text, { n }) : []));
  return list.length > 0 ? t(texts.needs, { list: list.join(t(texts.and)) }) : t(texts.generated);
}

/** In thousands from one thousand on. */
export function formatTokenCount(count: number): string {
  return count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count);
}
