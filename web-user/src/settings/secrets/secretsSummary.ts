/*
 * Sums up a list of secrets in one line, variables before secrets, with a text of its own for an
 * empty list.
 */
import type { SecretMeta } from '@qd/contracts/secret.ts';
import { isSecret } from '#app/secrets/index.ts';
import type { Translate } from '#kit/text/useT.ts';
import { secretsTexts as texts } from './secretsTexts.ts';

/** How many values there are of each kind. Nothing while they aren't known. */
export function secretsSummary(
  secrets: readonly SecretMeta[] | undefined,
  t: Translate,
): string | undefined {
  if (!secrets) return undefined;
  if (secrets.length === 0) return t(texts.notSet);
  const secretCount = secrets.filter(isSecret).length;
  const variableCount = secrets.length - secretCount;
  // A kind without values gives false and is filtered out, so no separator is left over: three
  // secrets alone make one part.
  const parts = [
    variableCount > 0 && t(texts.variables, { n: variableCount }),
    secretCount > 0 && t(texts.secrets, { n: secretCount }),
  ];
  return parts.filter(Boolean).join(' · ');
}
