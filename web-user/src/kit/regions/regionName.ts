import { lookUp } from '@qd/core/lookUp.ts';
import type { Language, TextPair } from '@qd/core/text.ts';

const regionNameTexts: Readonly<Record<string, TextPair>> = {
  'us-east-1': { zh: '美国东部 · 弗吉尼亚', en: 'US East · Virginia' },
  'us-west-1': { zh: '美国西部 · 硅谷', en: 'US West · Silicon Valley' },
};

const CHINESE = /[\u4E00-\u9FFF]/;

/**
 * What a cloud region is called. The service's own name goes first when it is written in the
 * interface's language.
 */
export function regionName(regionId: string, language: Language, serviceName = ''): string {
  const ownName = lookUp(regionNameTexts, regionId)?.[language];
  const isReadable = CHINESE.test(serviceName) === (language === 'zh');
  const names = isReadable ? [serviceName, ownName] : [ownName, serviceName];
  return names.find((name) => name?.trim()) ?? regionId;
}
