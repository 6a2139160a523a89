/*
 * Checks how brand and product names get into texts, and which site settings apply when the brand
 * gives none.
 */
import { BRAND } from '@qd/brand/brand.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import { webSiteConfig, withBrand } from './brand.ts';

describe('withBrand', () => {
  // In a replacement string $& would insert the matched placeholder, so this name shows that
  // values go in literally.
  const brand = { ...BRAND, name: 'A$&B', productName: { zh: '甲', en: 'Alpha' } };

  it('fills brand and product as they are written and leaves the rest to the caller', () => {
    const texts = withBrand(
      {
        title: { zh: '{brand}：{product}', en: '{brand}, {brand} and {name}', icon: 'gem' },
        half: { zh: '{product}' },
      },
      brand,
    );

    // Strict equality also fails on an en key set to undefined, which half must not gain.
    expect(texts).toStrictEqual({
      title: { zh: 'A$&B：甲', en: 'A$&B, A$&B and {name}', icon: 'gem' },
      half: { zh: '甲' },
    });
  });

  it('hands brand and product to a function, whose caller may name others', () => {
    const { plan } = withBrand(
      { plan: { zh: '{product}', en: ({ product, n }) => `${product} ${n}` } },
      brand,
    );

    expect(formatMessage(plan, 'en', { n: 2 })).toBe('Alpha 2');
    // The caller's values are spread over the brand's, so Beta wins over Alpha.
    expect(formatMessage(plan, 'en', { n: 2, product: 'Beta' })).toBe('Beta 2');
  });
});

it('sells in the store and offers the desktop app unless the brand says otherwise', () => {
  expect(webSiteConfig({})).toEqual({
    login: { idp: 'tolvenar', provider: 'tolvenar' },
    purchase: 'store',
    desktopDownload: true,
  });
  // A given login replaces the default whole: no provider is filled in.
  const web = { login: { idp: 'g' }, purchase: 'ops', desktopDownload: false };
  expect(webSiteConfig({ web })).toEqual(web);
});
