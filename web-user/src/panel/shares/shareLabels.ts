import type { Share, ShareScope } from '@qd/contracts/share.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { shareTexts as texts } from './shareTexts.ts';

/** In the order in which the user chooses among them. */
export const SHARE_SCOPES: Readonly<Record<ShareScope, TextPair>> = {
  self: texts.self,
  link: texts.link,
  public: texts.public,
};

export const SHARE_STATUS_LABELS: Readonly<Record<Share['status'], TextPair>> = {
  active: texts.active,
  paused: commonWords.paused,
  revoked: texts.revoked,
  expired: texts.expired,
  taken_down: texts.takenDown,
};

export function shareTargetLabel({ kind, target }: Pick<Share, 'kind' | 'target'>): string {
  return kind === 'site' ? siteLabel(Number(target)) : String(target);
}

export function siteLabel(port: number): string {
  return `localhost:${port}`;
}
