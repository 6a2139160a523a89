import { expect, it } from 'vitest';
import { BRAND } from './brand.ts';
import { appIdentity } from './identity.ts';

it('gives the main build the brand’s own names', () => {
  expect(appIdentity(BRAND, '', false)).toMatchObject({
    appId: 'example.tolvenar.cloud',
    productName: 'Tolvenar Cloud',
    packageName: null,
    schemes: ['tolvenar', 'tolvenar-cloud'],
    icon: '../../config/brands/tolvenar/assets/desktop/icon.icns',
    legacyDeviceNamespace: 'example.tolvenar.desktop',
  });
});

it('keeps a beta and an isolated build apart from the main one', () => {
  expect(appIdentity(BRAND, 'beta', true)).toMatchObject({
    appId: 'example.tolvenar.cloud.beta.isolated',
    productName: 'Tolvenar Cloud Beta',
    dataDir: 'Tolvenar Cloud Beta',
    packageName: '@qd/desktop-beta-isolated',
    winPackageName: 'tolvenar-cloud-beta-isolated',
    artifactPrefix: 'Tolvenar-Cloud-Beta',
    schemes: ['tolvenar-beta'],
    winIcon: '../../config/brands/tolvenar/assets/desktop/icon-beta.ico',
    legacyDeviceNamespace: null,
  });
  expect(appIdentity(BRAND, '', true)).toMatchObject({
    productName: 'Tolvenar Cloud',
    packageName: '@qd/desktop-isolated',
    schemes: ['tolvenar', 'tolvenar-cloud'],
    legacyDeviceNamespace: null,
  });
});

it('refuses an unknown variant and a missing brand', () => {
  expect(() => appIdentity(BRAND, 'nightly', false)).toThrow('应用变体只能是空或 beta：nightly');
  expect(() => appIdentity(undefined, '', false)).toThrow('缺品牌数据');
});
