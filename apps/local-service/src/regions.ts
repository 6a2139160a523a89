import type { Language } from './operation.ts';

/** A place where cloud servers stand. */
export interface Region {
  geo_id: string;
  region: string;
  country_code: string;
  city: Record<Language, string>;
  /** Why no new server can be had there. */
  soldOut?: Record<Language, string>;
  /** How long its address for measuring takes to answer. Without one it fails. */
  probeMs?: number;
}

export const REGIONS: readonly Region[] = [
  {
    geo_id: 'de',
    region: 'eu-central',
    country_code: 'DE',
    probeMs: 20,
    city: { zh: '法兰克福', en: 'Frankfurt' },
  },
  {
    geo_id: 'us',
    region: 'us-east',
    country_code: 'US',
    probeMs: 150,
    city: { zh: '阿什本', en: 'Ashburn' },
  },
  {
    geo_id: 'sg',
    region: 'ap-southeast',
    country_code: 'SG',
    probeMs: 250,
    city: { zh: '新加坡', en: 'Singapore' },
  },
  {
    geo_id: 'jp',
    region: 'ap-northeast',
    country_code: 'JP',
    probeMs: 150,
    city: { zh: '东京', en: 'Tokyo' },
    soldOut: { zh: '暂时售罄', en: 'Sold out' },
  },
  {
    geo_id: 'fr',
    region: 'eu-west',
    country_code: 'FR',
    city: { zh: '巴黎', en: 'Paris' },
  },
];

export const HOME_REGION = REGIONS[0]!;

export function regionOf(name: string): Region {
  return REGIONS.find(({ region }) => region === name) ?? HOME_REGION;
}
