import path from 'node:path';
import { BRAND } from '@qd/brand/brand.ts';
import { appIdentity } from '@qd/brand/identity.ts';
import { createBrowserShell } from '@qd/shell/browser/browserShell.ts';
import manifest from '../../../../package.json' with { type: 'json' };
import { APP_VARIANT, IS_PACKAGED, ISOLATED_USER_DATA } from './config.ts';
import { startHost } from './host.ts';
import { findInstalledApp, startProgram } from './updates/installedApp.ts';

// The program itself: the host on the real runtime.
const distDir = import.meta.dirname;
const { appId, productName } = appIdentity(BRAND, APP_VARIANT, ISOLATED_USER_DATA !== '');
const installed = IS_PACKAGED ? findInstalledApp(distDir) : null;
// Meant for this program alone. Others that it opens may run on Node, too.
if (installed) delete process.env.NODE_COMPILE_CACHE;

const shell = createBrowserShell({
  appId,
  name: productName,
  version: installed?.version ?? manifest.version,
  packaged: IS_PACKAGED,
  icon: path.join(distDir, 'icon.png'),
  // Links go to the version that is the current one by then.
  command: installed ? [startProgram(installed)] : undefined,
});
// A run from the project's folders leaves the installed app's data alone.
if (!IS_PACKAGED) shell.app.paths.userData = path.resolve(distDir, '../../../.local/desktop');
// Present when a script has started the app with its service: they end together.
if (process.channel) process.once('disconnect', () => shell.app.quit());
if (installed && process.argv[2] === '--uninstall') {
  void import('./updates/uninstall.ts').then((it) => it.uninstall({ shell, installed, appId }));
} else {
  startHost({ shell, distDir });
}
