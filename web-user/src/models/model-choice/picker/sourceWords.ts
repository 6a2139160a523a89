import type { ModelConfig } from '@qd/contracts/models.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { ModelChoiceSections, SourcePick } from '../choice.ts';
import {
  configuredSourceName,
  isOwnKeyPick,
  isPlusPick,
  sourceDisplayName,
  subscriptionSectionLabel,
} from '../sourceNames.ts';

const subscription: TextPair = { zh: '订阅', en: 'Subscription' };

/** How a chip tells the source of its model. */
export interface SourceWords {
  /** What the user calls the subscription. */
  account?: string;
  /** For a source that has no such name. */
  title?: string;
  /** Shown on the chip. */
  note?: string;
}

export interface SourceWordsInput {
  pick: SourcePick | undefined;
  sections: ModelChoiceSections;
  config: ModelConfig | undefined;
}

/** Where there is nothing but the platform, no words are needed. */
export function sourceWords(
  { pick, sections, config }: SourceWordsInput,
  t: Translate,
): SourceWords {
  if (!pick || !sections.fromChoices || !sections.showTitles) return {};
  const account =
    pick.source === 'user_subscription' ? subscriptionSectionLabel(sections, pick.ref) : undefined;
  if (account) return { account, note: t(subscription) };
  if (isPlusPick(pick, sections.managed)) return { title: 'Plus' };
  if (!isOwnKeyPick(pick, config)) return { title: sourceDisplayName(pick, t) };
  // A key without a name is called so itself.
  const title = configuredSourceName({ src: pick.source, gid: pick.ref }, config, t);
  return title === 'BYOK' ? { title } : { title, note: 'BYOK' };
}
