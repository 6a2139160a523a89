import type { HarnessManifest } from '@qd/contracts/models.ts';

/** In the order in which agents are offered. Those that this version doesn't know follow. */
const HARNESS_ORDER: readonly string[] = [
  'claude_code',
  'codex',
  'opencode',
  'hermes',
  'deepseek_dsh',
  'pi',
];

type Manifests = readonly HarnessManifest[] | null | undefined;

/** The agents as pickers list them; the usual one when none is known. */
export function harnessList(manifests: Manifests): string[] {
  const offered = harnessesOf(manifests);
  return [
    ...HARNESS_ORDER.filter((harness) => offered.includes(harness)),
    ...offered.filter((harness) => !HARNESS_ORDER.includes(harness)),
  ];
}

/** The agents in the service's own order; the usual one when none is known. */
export function harnessesOf(manifests: Manifests): string[] {
  const harnesses = new Set(manifests?.map(({ harness }) => harness));
  return harnesses.size > 0 ? [...harnesses] : ['claude_code'];
}

/** Whose subscriptions an agent runs on; none while it isn't offered. */
export function subscriptionProvidersOf({
  status,
  capabilities,
}: HarnessManifest): readonly string[] {
  const providers = capabilities?.subscription_providers;
  return status === 'published' && Array.isArray(providers) ? providers : [];
}
