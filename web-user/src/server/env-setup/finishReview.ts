/*
 * Turns a confirmed review into service calls: the secrets are stored first, then the variables,
 * and only then is the setup run, so that it starts with its values in place. Each call is awaited
 * before the next, and a rejected one leaves finishReview at once, with the rows before it already
 * stored. The result carries the emptied form for the next review and the summary for the chat.
 */
import type { EnvDefinition } from '@qd/contracts/envDefinition.ts';
import type { Project } from '@qd/contracts/project.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { Services } from '#app/services/services.ts';
import type { EnvReviewForm, EnvRow, ReviewSummary } from './review/index.ts';
import { secretScope } from './setupRules.ts';

export interface FinishedReview {
  /** What the next review begins with. */
  form: EnvReviewForm;
  /** What was run. */
  definition?: EnvDefinition;
  summary: ReviewSummary;
  /** When the setup began, if the service says so. */
  startMs?: number;
}

export interface ReviewToFinish {
  project: Project;
  definition: EnvDefinition | undefined;
  form: EnvReviewForm;
  /** The steps that the user has skipped. */
  skipped: readonly boolean[];
}

/** Stores what the user has confirmed, then runs the setup. The first failure stops it. */
export async function finishReview(
  call: Services['call'],
  { project, definition, form, skipped }: ReviewToFinish,
): Promise<FinishedReview> {
  const { setup, start } = form;
  const secrets = await storeRows(call, project, { rows: form.secrets, sensitive: true });
  const vars = await storeRows(call, project, { rows: form.vars, sensitive: false });
  // A missing definition counts as two empty scripts. If both are still empty, nothing has
  // changed, yet the call below sends the scripts, because there is no definition id to run by.
  const isChanged = setup !== (definition?.setup ?? '') || start !== (definition?.start ?? '');
  const answer = await call('project.RunSetup', {
    project_id: project.project_id,
    ...(isChanged || !definition
      ? { setup, start }
      : { env_definition_id: definition.env_definition_id }),
  });
  // The answer's id wins, since changed scripts may come back under another one; the old id stands
  // in when the answer names none.
  const { env_definition_id = definition?.env_definition_id } = answer;
  return {
    form: { setup, start, secrets, vars },
    definition:
      definition && env_definition_id
        ? { ...definition, env_definition_id, setup, start }
        : definition,
    summary: {
      setupChanged: isChanged && !skipped[0],
      secrets: form.secrets.filter(hasSomeValue).map(({ key }) => key.trim()),
      vars: form.vars.filter(({ key }) => key.trim()).length,
    },
    startMs: parseTimeMs(answer.started_at),
  };
}

interface RowsToStore {
  rows: readonly EnvRow[];
  sensitive: boolean;
}

/** Answers with the rows as the next review begins with them. */
async function storeRows(
  call: Services['call'],
  project: Project,
  { rows, sensitive }: RowsToStore,
): Promise<EnvRow[]> {
  const stored: EnvRow[] = [];
  for (const row of rows) {
    const { id, value, saved, scope } = row;
    const name = row.key.trim();
    // A row without a name is neither stored nor carried into the next review.
    if (!name) continue;
    let { secretId } = row;
    // An untouched suggestion counts as typed too, so a prefilled EUR is stored like any other
    // value. Only the test trims: the value itself is sent with its spaces.
    const isTyped = value.trim() !== '';
    if (isTyped) {
      // A row with an id already has a stored value, which is replaced under that id. Any other
      // row is created by name, in the scope that secretScope gives.
      const request = secretId
        ? call('secrets.RotateSecret', { secret_id: secretId, value })
        : call('secrets.PutSecret', { ...secretScope(row, project), name, value, sensitive });
      secretId = (await request).secret_id;
    }
    // The value is blanked so that a stored secret doesn't return to the screen. TOKEN with
    // “s3cret” becomes a saved row with an empty value and its new secretId; left empty, it stays
    // unsaved. The id is kept, as rowsByNow matches rows by it.
    stored.push({ id, key: name, value: '', saved: saved || isTyped, scope, secretId });
  }
  return stored;
}

/**
 * Tells which secrets the summary names: a stored one counts though its value is empty here, while
 * a skipped one without a value doesn't.
 */
function hasSomeValue({ key, value, saved }: EnvRow): boolean {
  return key.trim() !== '' && (saved || value.trim() !== '');
}
