import type { Brand } from './brand.ts';

/** The name of the desktop app's own package, which a main build keeps. */
const DESKTOP_PACKAGE_JSON_NAME = '@qd/desktop';

/** The main build is the empty text. */
const VARIANTS = ['', 'beta'] as const;
export type Variant = (typeof VARIANTS)[number];

/** What tells one desktop build from another, on the system and to the service. */
export interface AppIdentity {
  brand: string;
  appId: string;
  productName: string;
  /** Name of the user data folder. */
  dataDir: string;
  /** Null: the package keeps its own name. */
  packageName: string | null;
  winPackageName: string;
  publisher: string;
  artifactPrefix: string;
  /** Relative to the desktop app's project folder, as are the icons. */
  assetsDir: string;
  icon: string;
  winIcon: string;
  schemes: string[];
  loginClientId: string;
  legacyDeviceNamespace: string | null;
}

export function appIdentity(
  brand: Brand | undefined,
  variant: string,
  isolated: boolean,
): AppIdentity {
  if (!brand?.desktop)
    throw new Error('appIdentity：缺品牌数据（config/brands/<品牌>/brand.json）');
  if (!(VARIANTS as readonly string[]).includes(variant)) {
    throw new Error(`应用变体只能是空或 beta：${variant}`);
  }

  const { desktop } = brand;
  const isBeta = variant === 'beta';
  const dotted = (isBeta ? '.beta' : '') + (isolated ? '.isolated' : '');
  const hyphened = (isBeta ? '-beta' : '') + (isolated ? '-isolated' : '');
  const productName = desktop.productName + (isBeta ? ' Beta' : '');
  const packageName = desktop.packageName + hyphened;
  const assetsDir = `../../config/brands/${brand.id}/assets/desktop`;
  const iconName = isBeta ? 'icon-beta' : 'icon';

  return {
    brand: brand.id,
    appId: desktop.appId + dotted,
    productName,
    dataDir: productName,
    packageName: packageName === DESKTOP_PACKAGE_JSON_NAME ? null : packageName,
    winPackageName: desktop.winPackageName + hyphened,
    publisher: desktop.publisher,
    artifactPrefix: desktop.artifactPrefix + (isBeta ? '-Beta' : ''),
    assetsDir,
    icon: `${assetsDir}/${iconName}.icns`,
    winIcon: `${assetsDir}/${iconName}.ico`,
    schemes: isBeta ? [`${desktop.schemes[0]}-beta`] : [...desktop.schemes],
    loginClientId: desktop.loginClientId,
    legacyDeviceNamespace: isBeta || isolated ? null : desktop.legacyDeviceNamespace,
  };
}
