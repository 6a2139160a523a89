import type { Variant } from '@qd/brand/identity.ts';
import { APP_ORIGIN } from '@qd/shell/origin.ts';

/**
 * What differs between builds. The bundler puts the record in place of `QD_BUILD`; a run from
 * source has none and speaks to the local service.
 */
export interface BuildSettings {
  variant: Variant;
  /** User data folder of an isolated test build, else empty. */
  isolatedUserData: string;
  updateChannel: string;
  /** Where the primary site's update feeds are, one folder for each channel. Empty: it has none. */
  updateBase: string;
  /** Whose packages may replace the app: an Ed25519 key in base64, as DER. */
  updateKey: string;
  primarySite: PrimarySite;
  /** The other site's four addresses, when the build has one. */
  fallbackSite: unknown;
  /** Origin of the store that takes uploads. Empty: the service's own. */
  blobOrigin: string;
  /** The name under which the service shows previews of sessions. Empty: it shows none. */
  previewBaseDomain: string;
}

export interface PrimarySite {
  apiBase: string;
  gatewayBase: string;
  consoleBase: string;
}

declare const QD_BUILD: BuildSettings | undefined;
/** An installed app, not a run from the project's folders. */
export const IS_PACKAGED = typeof QD_BUILD !== 'undefined';
const build = typeof QD_BUILD === 'undefined' ? developmentSettings() : QD_BUILD;

export const APP_VARIANT = build.variant;
export const ISOLATED_USER_DATA = build.isolatedUserData;
export const UPDATE_CHANNEL = build.updateChannel;
export const UPDATE_BASE = build.updateBase;
export const UPDATE_KEY = build.updateKey;
export const QD_SITE_PRIMARY = build.primarySite;
export const QD_SITE_FALLBACK = build.fallbackSite;
export const BLOB_ORIGIN = build.blobOrigin;
export const PREVIEW_BASE_DOMAIN = build.previewBaseDomain;
/** Start page of the main window. */
export const APP_ENTRY = `${APP_ORIGIN}/index.html`;

function developmentSettings(): BuildSettings {
  const service = process.env.QD_LOCAL_SERVICE || 'http://localhost:5173';
  return {
    variant: '',
    isolatedUserData: '',
    updateChannel: 'latest',
    updateBase: '',
    updateKey: '',
    primarySite: {
      apiBase: service,
      gatewayBase: `${service}/gateway`,
      consoleBase: `${service}/console`,
    },
    fallbackSite: null,
    blobOrigin: '',
    previewBaseDomain: 'preview.localhost',
  };
}

/** Lets a script take screenshots: the window shows its page, signed in with its token. */
export interface TestMode {
  /** Shown in place of the packaged start page, and trusted like it. */
  url: string;
  userData?: string;
  /** Of the page area. */
  size?: { width: number; height: number };
  token?: string;
  /** A built-in fake stands in for the local execution program. */
  helperMock: boolean;
  /** The version that a built-in fake offers as an update. */
  fakeUpdate?: string;
  /** The system languages of this run. */
  languages?: string[];
}

/** Null in a packaged app, whatever the environment says. */
export function testMode(isPackaged: boolean, env = process.env): TestMode | null {
  const url = env.QD_FIDELITY_URL;
  if (isPackaged || !url) return null;

  const size = /^(\d+)x(\d+)$/.exec(env.QD_FIDELITY_SIZE ?? '');
  const languages = env.QD_FIDELITY_LANGS?.split(',').map((language) => language.trim());
  return {
    url,
    userData: env.QD_FIDELITY_USER_DATA || undefined,
    size: size ? { width: Number(size[1]), height: Number(size[2]) } : undefined,
    token: env.QD_FIDELITY_TOKEN || undefined,
    helperMock: env.QD_FIDELITY_HELPER === 'mock',
    fakeUpdate: env.QD_TEST_FAKE_UPDATE || undefined,
    languages: languages?.filter((language) => language !== ''),
  };
}
