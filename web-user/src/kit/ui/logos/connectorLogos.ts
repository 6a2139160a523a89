import { lookUp } from '@qd/core/lookUp.ts';
import { PRODUCT_LOGOS } from './products.ts';

/** Other names under which a product goes. */
const LOGO_ALIASES: Readonly<Record<string, string>> = {
  googlegmail: 'gmail',
  jira: 'atlassian',
  confluence: 'atlassian',
  golang: 'go',
  ts: 'typescript',
  cf: 'cloudflare',
};

/** General icons, for what has no logo. A name never leads to one of them. */
const FALLBACKS = { 'mcp-http': 'globe', 'mcp-stdio': 'terminal' } as const;
const GENERAL_FALLBACK = 'plugin2';

export type LogoChoice =
  | { key: string; fallback: false }
  | { key: 'globe' | 'terminal' | 'plugin2'; fallback: true };

/** The key of the logo that fits a name: the whole name, else its first part. */
export function connectorLogoKey(name: string): string | undefined {
  const firstPart = name.split(/[-_.\s/@]+/).find((part) => part !== '');
  return knownKey(name) ?? (firstPart && knownKey(firstPart));
}

/** The logo of a connector, plugin or skill, or the icon of its kind. */
export function logoFor(name: string, kind?: string): LogoChoice {
  const key = connectorLogoKey(name);
  if (key) return { key, fallback: false };
  return { key: lookUp(FALLBACKS, kind) ?? GENERAL_FALLBACK, fallback: true };
}

function knownKey(name: string): string | undefined {
  const normalised = name.toLowerCase().replace(/[^a-z0-9]/g, '');
  const key = lookUp(LOGO_ALIASES, normalised) ?? normalised;
  return lookUp(PRODUCT_LOGOS, key) && key;
}
