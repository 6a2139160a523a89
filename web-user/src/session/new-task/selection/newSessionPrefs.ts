import { HARNESS_IDS, type EffortLevel, type HarnessId } from '@qd/contracts/common.ts';
import { isRecord } from '@qd/core/json.ts';
import { isEffortLevel, type SourcePick } from '#models/model-choice/index.ts';
import { parseSourcePick } from '#models/model-choice/remembered/index.ts';
import type { Host } from './context.ts';

/** What a user chose last for new tasks. */
export interface NewSessionPrefs {
  readonly host?: Host;
  /** Null for no project. */
  readonly projectId?: string | null;
  readonly model?: { readonly harness: HarnessId; readonly model?: string };
  readonly effort?: EffortLevel;
  readonly source?: SourcePick;
}

/** The valid fields of a stored record; others count as never chosen. */
export function parseNewSessionPrefs(value: unknown): NewSessionPrefs {
  if (!isRecord(value)) return {};
  const { host, projectId, effort } = value;
  const model = parseModel(value.model);
  const source = parseSourcePick(value.source);
  return {
    ...(isName(host) && { host }),
    ...((projectId === null || isName(projectId)) && { projectId }),
    ...(model && { model }),
    ...(isEffortLevel(effort) && { effort }),
    ...(source && { source }),
  };
}

function parseModel(value: unknown): NewSessionPrefs['model'] {
  if (!isRecord(value)) return undefined;
  const harness = HARNESS_IDS.find((known) => known === value.harness);
  return harness && { harness, ...(isName(value.model) && { model: value.model }) };
}

/** The place that older versions remembered, where they had a record of their own for it. */
export function migrateRunWhere(value: unknown): Host | undefined {
  if (!isRecord(value)) return undefined;
  return isName(value.exec_machine_id) ? value.exec_machine_id : 'cloud';
}

function isName(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
