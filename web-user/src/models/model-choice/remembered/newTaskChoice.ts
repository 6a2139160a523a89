import { CREDENTIAL_SOURCES, type DefaultChoice } from '@qd/contracts/models.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '#app/platform/storage/localStorage.ts';
import type { NewTaskChoice, SourcePick } from '../choice.ts';
import { isEffortLevel } from '../effortLevels.ts';

// What the user last wanted new tasks to run with, in this browser. The model picker of the new-task
// page keeps its own copy here; the one among the preferences belongs to the `ModelPrefsStore`.

export const DEFAULT_NEW_TASK_CHOICE: NewTaskChoice = { harness: 'claude_code' };

export const NEW_TASK_KEY = 'qd.newTask.model';
const lastTaskKey = (key: string) => `qd.newTask.last:${key}`;

/** What is stored of a choice. */
export interface StoredNewTaskChoice {
  harness: string;
  model?: string;
  effort?: string;
  /** Tells efforts that the user chose from those that older versions filled in. */
  effortPicked?: true;
}

export function storedNewTaskChoice({
  harness,
  model,
  effort,
}: NewTaskChoice): StoredNewTaskChoice {
  return { harness, ...(model && { model }), ...(effort && { effort, effortPicked: true }) };
}

/** Without its source: that is chosen anew for each task. */
export function parseNewTaskChoice(value: unknown): NewTaskChoice {
  return readChoice(value) ?? DEFAULT_NEW_TASK_CHOICE;
}

export function loadNewTaskModelChoice(): NewTaskChoice {
  return parseNewTaskChoice(read(NEW_TASK_KEY));
}

export function saveNewTaskModelChoice(choice: NewTaskChoice): void {
  write(NEW_TASK_KEY, storedNewTaskChoice(choice));
}

/** What the last task that a user created ran with, on which source too. */
function readLastChoiceRecord(userId: string): NewTaskChoice | undefined {
  const value = read(lastTaskKey(userId));
  const choice = readChoice(value);
  return choice && { ...choice, ...parseSourcePick(value) };
}

export function saveLastNewTaskChoice(userId: string, choice: NewTaskChoice): void {
  write(lastTaskKey(userId), { ...storedNewTaskChoice(choice), ...parseSourcePick(choice) });
}

export function loadLastNewTaskChoice(userId: string): NewTaskChoice {
  return readLastChoiceRecord(userId) ?? loadNewTaskModelChoice();
}

/** What the service suggests, as a choice. */
export function choiceFromDefault(
  { harness, model, credential_source, subscription_provider, source_ref }: DefaultChoice,
  fallbackHarness: string,
): NewTaskChoice {
  const pick = { source: credential_source, provider: subscription_provider, ref: source_ref };
  return { harness: harness || fallbackHarness, ...(model && { model }), ...parseSourcePick(pick) };
}

/** A stored source with the fields that its kind has. */
export function parseSourcePick(value: unknown): SourcePick | undefined {
  if (!isRecord(value)) return undefined;
  const source = CREDENTIAL_SOURCES.find((known) => known === value.source);
  if (!source) return undefined;
  const provider = source === 'user_subscription' && textOf(value.provider);
  const ref = source !== 'gateway_issued' && textOf(value.ref);
  return { source, ...(provider && { provider }), ...(ref && { ref }) };
}

function readChoice(value: unknown): NewTaskChoice | undefined {
  if (!isRecord(value) || typeof value.harness !== 'string') return undefined;
  const model = textOf(value.model);
  const { harness, effort, effortPicked } = value;
  return {
    harness,
    ...(model && { model }),
    ...(effortPicked === true && isEffortLevel(effort) && { effort }),
  };
}

/** Nothing for an empty text. */
function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined;
}

function read(key: string): unknown {
  return parseJson(readLocalStorage(pageLocalStorage(), key) ?? '');
}

function write(key: string, value: object): void {
  writeLocalStorage(pageLocalStorage(), key, JSON.stringify(value));
}
