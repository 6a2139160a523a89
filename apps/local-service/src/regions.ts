import type { Language } from './operation.ts';

/** A place where cloud servers stand. */
export interface Region {
  geo_id: string;
  region: string;
  country_code: string;
  city: Record<Language, string>;
}

export const REGIONS: readonly Region[] = [
  {
    geo_id: 'de',
    region: 'eu-central',
    country_code: 'DE',
    city: { zh: '法兰克福', en: 'Frankfurt' },
  },
  { geo_id: 'us', region: 'us-east', country_code: 'US', city: { zh: '阿什本', en: 'Ashburn' } },
  {
    geo_id: 'sg',
    region: 'ap-southeast',
    country_code: 'SG',
    city: { zh: '新加坡', en: 'Singapore' },
  },
];

export const HOME_REGION = REGIONS[0]!;

export function regionOf(name: string): Region {
  return REGIONS.find(({ region }) => region === name) ?? HOME_REGION;
}
