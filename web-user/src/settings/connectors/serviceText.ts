import type { ServiceText } from '@qd/contracts/common.ts';
import { useLang } from '#kit/text/useT.ts';

/** Gives the service's own words in the current language, else in the one that they have. */
export function useServiceText(): (text: ServiceText | undefined) => string {
  const lang = useLang();
  return (text = '') => (typeof text === 'string' ? text : text[lang] || text.zh || text.en || '');
}
