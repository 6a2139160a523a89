import { BRAND } from '@qd/brand/brand.ts';
import { siteUrlFor } from '#app/services/siteHosts.ts';

/** Who may want the desktop app. `arch` is null when the browser keeps it to itself. */
export type DesktopVisitor =
  | { kind: 'windows' | 'other' }
  | { kind: 'mac'; arch: 'arm64' | 'x64' | null };

export interface InstallerLinks {
  arm64: string;
  x64: string;
}

export interface WebBuild {
  /** Of the desktop app that belongs to this interface. */
  version: string;
  /** Where its installers are. */
  updateBase: string;
}

const WEB_BUILD: WebBuild = {
  version: '0.1.12',
  updateBase: siteUrlFor('https://updates.tolvenar.example/desktop'),
};

/** Null where there is nothing to download: for a version under way, or without a safe address. */
export function desktopInstallerLinks({
  version,
  updateBase,
}: WebBuild = WEB_BUILD): InstallerLinks | null {
  if (!/^\d+\.\d+\.\d+$/.test(version) || URL.parse(updateBase)?.protocol !== 'https:') return null;
  const base = `${updateBase.replace(/\/+$/, '')}/latest/${BRAND.desktop.artifactPrefix}-latest`;
  return { arm64: `${base}-arm64.dmg`, x64: `${base}-x64.dmg` };
}

/** What a browser tells of its computer. */
export type BrowserFacts = Pick<Navigator, 'platform' | 'userAgent' | 'maxTouchPoints'> & {
  userAgentData?: {
    platform?: string;
    getHighEntropyValues?: (hints: string[]) => Promise<{ architecture?: string }>;
  };
};

function isWindowsVisitor({ userAgentData, platform, userAgent }: BrowserFacts): boolean {
  if (userAgentData?.platform) return userAgentData.platform === 'Windows';
  return /^win/i.test(platform) || userAgent.includes('Windows NT');
}

function isMacVisitor(facts: BrowserFacts): boolean {
  const { userAgentData, platform, userAgent, maxTouchPoints } = facts;
  if (userAgentData?.platform) return userAgentData.platform === 'macOS';
  // A tablet says that it is a Mac, too.
  if (maxTouchPoints > 1) return false;
  return /^mac/i.test(platform) || /Macintosh|Mac OS X/.test(userAgent);
}

export async function detectDesktopOs(facts: BrowserFacts = navigator): Promise<DesktopVisitor> {
  if (isWindowsVisitor(facts)) return { kind: 'windows' };
  if (!isMacVisitor(facts)) return { kind: 'other' };
  const hints = await facts.userAgentData
    ?.getHighEntropyValues?.(['architecture'])
    // Some browsers refuse: then nobody knows.
    .catch(() => undefined);
  switch (hints?.architecture) {
    case 'arm':
      return { kind: 'mac', arch: 'arm64' };
    case 'x86':
      return { kind: 'mac', arch: 'x64' };
    default:
      return { kind: 'mac', arch: null };
  }
}
