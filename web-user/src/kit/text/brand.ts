import { BRAND, type Brand } from '@qd/brand/brand.ts';
import {
  fillPlaceholders,
  formatMessage,
  type Language,
  type TextTemplate,
  type TextValues,
} from '@qd/core/text.ts';

const SIDES = ['zh', 'en'] as const satisfies readonly Language[];

/** The product's name where it labels something, the same in every language. */
export const BRAND_TEXT = { title: BRAND.productName.en };

/** Texts by name. An entry may carry more than its two sides. */
export type TextDictionary = Readonly<Record<string, Partial<TextTemplate>>>;

/**
 * Fills `{brand}` and `{product}` in every text. A feature passes its dictionary through this once,
 * where it defines it.
 */
export function withBrand<Texts extends TextDictionary>(texts: Texts, brand: Brand = BRAND): Texts {
  const entries = Object.entries(texts).map(([key, entry]) => [key, fillBrand(entry, brand)]);
  return Object.fromEntries(entries) as Texts;
}

function fillBrand(entry: Partial<TextTemplate>, brand: Brand): Partial<TextTemplate> {
  const filled: Partial<Record<Language, TextTemplate[Language]>> = {};
  for (const language of SIDES) {
    const side = entry[language];
    const values = { brand: brand.name, product: brand.productName[language] };
    if (typeof side === 'string') filled[language] = fillPlaceholders(side, values);
    if (typeof side === 'function') filled[language] = (own) => side({ ...values, ...own });
  }
  return { ...entry, ...filled };
}

/** How the browser version of this brand signs in and sells. */
export interface WebSiteConfig {
  /** `idp` names the way of sign-in at the service, `provider` whose accounts they are. */
  login: { readonly idp: string; readonly provider?: string };
  /** `store` or `ops`, where the operator grants the plan. */
  purchase: string;
  desktopDownload: boolean;
}

export function webSiteConfig({ web = {} }: Pick<Brand, 'web'> = BRAND): WebSiteConfig {
  return {
    login: web.login ?? { idp: 'tolvenar', provider: 'tolvenar' },
    purchase: web.purchase || 'store',
    desktopDownload: web.desktopDownload !== false,
  };
}

export function pluralWord(count: number | string, singular: string, plural: string): string {
  return Number(count) === 1 ? singular : plural;
}

export function formatZh(pair: TextTemplate, values?: TextValues): string {
  return formatMessage(pair, 'zh', values);
}
