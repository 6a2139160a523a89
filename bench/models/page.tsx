import type { Model, ModelChoices } from '@qd/contracts/models.ts';
import { HARNESS_IDS } from '@qd/contracts/common.ts';
import { AppServicesProvider } from '@qd/web-user/app/AppServicesProvider.tsx';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import type { Services } from '@qd/web-user/app/services/services.ts';
import '@qd/web-user/kit/ui/theme/base.css';
import { NewTaskModelPicker } from '@qd/web-user/models/model-choice/index.ts';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { fakeRealtime } from '@qd/web-user/testing/fakeRealtime.ts';
import { createRoot } from 'react-dom/client';

const MODELS = 200;

declare global {
  /** Opens the menu, turns to the user's own models, and closes it. Gives the work in milliseconds. */
  var openMenu: () => Promise<{ open: number; tab: number }>;
}

const answers: Record<string, (harness: string) => unknown> = {
  'account.GetModelConfig': () => ({ active_source: 'tolvenar' }),
  'catalog.ListManifests': () => ({
    items: HARNESS_IDS.map((harness) => ({ harness, status: 'published' })),
  }),
  'catalog.ListModelChoices': (harness): ModelChoices => ({
    groups: [
      { source: 'gateway_issued', is_default_source: true, models: models('p') },
      ...[1, 2].map((key) => ({
        ...({ source: 'user_api_key', source_ref: `${harness}${key}`, vendor: 'openai' } as const),
        models: models(`k${key}`),
      })),
    ],
  }),
};

function models(prefix: string): Model[] {
  return Array.from({ length: MODELS }, (_, index) => ({
    ...{ name: `${prefix}-${index}`, display_name: `Model ${index}`, vendor: 'openai' },
    ...{ status: 'available', tier: 'recommended', reasoning_efforts: ['low', 'medium', 'high'] },
  }));
}

const call = async (operation: string, { harness = '' }: { harness?: string }) =>
  answers[operation]?.(harness) ?? {};
const services = { call, socket: () => fakeRealtime() } as unknown as Services;

createRoot(document.getElementById('root')!).render(
  <AppServicesProvider value={createAppServices(services, fakePlatform())}>
    <NewTaskModelPicker value={{ harness: 'codex', model: 'p-0' }} onChange={() => undefined} />
  </AppServicesProvider>,
);

globalThis.openMenu = async () => {
  const open = await click('[data-kb-open=model]');
  const tab = await click('.model-tabs [role=tab]:last-child');
  await click('[data-kb-open=model]');
  return { open, tab };
};

/** Until the page has its new layout. */
async function click(selector: string): Promise<number> {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`Nothing matches ${selector}`);
  const startMs = performance.now();
  element.click();
  await Promise.resolve();
  document.body.getBoundingClientRect();
  const workMs = performance.now() - startMs;
  // What the other agents can run arrives only now.
  await new Promise((resolve) => setTimeout(resolve, 200));
  return workMs;
}
