import type { Model } from '@qd/contracts/models.ts';
import type { Session } from '@qd/contracts/session.ts';

/** How many tokens the session's model can hold in mind, if the catalog tells. */
export function contextWindowOf(
  { model, harness_model }: Pick<Session, 'model' | 'harness_model'>,
  models: readonly Model[] | undefined,
): number | undefined {
  const name = model || harness_model;
  if (!name) return undefined;
  // A variant in brackets or a date may stand behind the name that the catalog knows.
  const shortName = name.replace(/\[.*\]$/, '').replace(/-\d{8}$/, '');
  const known =
    models?.find((entry) => entry.name === name) ??
    models?.find((entry) => entry.name === shortName);
  return known?.context_window || undefined;
}
