import type { SecretMeta } from '@qd/contracts/secret.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge } from '#kit/ui/index.ts';
import { isSecret } from './secrets.ts';

export const secretKindTexts = {
  secret: { zh: '密钥', en: 'Secret' },
  variable: { zh: '变量', en: 'Variable' },
} satisfies Record<string, TextPair>;

export function SecretKindBadge({ secret }: { secret: Pick<SecretMeta, 'sensitive'> }) {
  const t = useT();
  return isSecret(secret) ? (
    <Badge tone="warning">{t(secretKindTexts.secret)}</Badge>
  ) : (
    <Badge>{t(secretKindTexts.variable)}</Badge>
  );
}
