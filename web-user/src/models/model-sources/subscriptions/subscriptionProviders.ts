import type { HarnessManifest } from '@qd/contracts/models.ts';
import type { TextPair } from '@qd/core/text.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';
import { subscriptionProvidersOf } from '#models/model-choice/index.ts';

/** How one signs in to a subscription there. */
export const signInKindTexts: Readonly<Record<string, TextPair>> = {
  chatgpt: { zh: '浏览器登录', en: 'Browser sign-in' },
  claude: { zh: '授权码登录', en: 'Authorization code sign-in' },
  opencode: { zh: '授权令牌', en: 'Access token' },
  copilot: { zh: '设备码登录', en: 'Device code sign-in' },
  glm: { zh: '粘贴 Key', en: 'Paste key' },
};

/** Gives the names of the agents that run on a provider's subscriptions, if there are any. */
export type HarnessOfProvider = (provider: string) => string | undefined;

export function harnessNames(manifests: readonly HarnessManifest[]): HarnessOfProvider {
  const names = new Map<string, Set<string>>();
  for (const manifest of manifests) {
    for (const provider of subscriptionProvidersOf(manifest)) {
      const known = names.get(provider) ?? new Set();
      names.set(provider, known.add(harnessDisplayName(manifest.harness)));
    }
  }
  return (provider) => {
    const known = names.get(provider);
    return known && [...known].join(' / ');
  };
}
