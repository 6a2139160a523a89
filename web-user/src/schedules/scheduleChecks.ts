import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { UpsertScheduleRequest } from '@qd/contracts/schedule.ts';
import type { TextPair } from '@qd/core/text.ts';
import { scheduleError } from './repeatRule.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';
import { isKnownZone } from './zones.ts';

const MAX_NAME_LENGTH = 64;
const MAX_PROMPT_BYTES = 16_384;

/** Throws the first thing that is wrong with a task of a project. */
export function validateScheduleRequest(
  request: UpsertScheduleRequest,
  nowMs = serviceNow(),
): void {
  const wrong = findFault(request, nowMs);
  if (wrong) throw scheduleError(wrong);
}

function findFault(request: UpsertScheduleRequest, nowMs: number): TextPair | undefined {
  const { project_id, name, kind, cron, run_once_at: once, timezone, spec } = request;
  if (!project_id) return texts.needProject;
  // A person counts characters, not the units that an emoji takes.
  if (!name.trim() || Array.from(name).length > MAX_NAME_LENGTH) return texts.badName;

  if (once !== undefined) {
    if (cron) return texts.onceOrRepeat;
    const onceMs = Date.parse(once);
    if (Number.isNaN(onceMs)) return texts.badDate;
    if (onceMs <= nowMs) return texts.pastDate;
  } else if (!cron) {
    return texts.needRepeat;
  }
  if (timezone !== undefined && !isKnownZone(timezone)) return texts.badZone;

  if (kind === 'agent') {
    const prompt = spec.prompt ?? '';
    const bytes = new TextEncoder().encode(prompt).length;
    if (!prompt.trim() || bytes > MAX_PROMPT_BYTES) return texts.badPrompt;
  } else if (!spec.argv?.[0]?.trim()) {
    return texts.needProgram;
  }
  const timeout = spec.timeout_seconds;
  if (timeout !== undefined && !(Number.isInteger(timeout) && timeout >= 60 && timeout <= 86_400)) {
    return texts.badTimeout;
  }
  return undefined;
}
