/*
 * Shows the subscription accounts section and opens the connect dialog at a chosen stage of
 * signing in. Each button's case name is handed to the dialog as its `name`, and the stubbed
 * `call` uses the `name` in a request to pick the answer from `LOGINS`. Account changes stay in
 * the state of `Accounts`, and a reload puts the samples back. Nothing reaches a real service.
 */
import type { Model, ModelConfig } from '@qd/contracts/models.ts';
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useMemo, useState } from 'react';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import {
  ConnectDialog,
  SubscriptionsSection,
  useHarnessOfProvider,
} from '#models/model-sources/subscriptions/index.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';

/**
 * The keys do double duty: they define `Case` and, in this order, the row of buttons. A new case
 * needs a text here and, unless it should be refused, an entry in `LOGINS`.
 */
const texts = {
  starting: { zh: '准备中', en: 'Starting' },
  browser: { zh: '浏览器', en: 'Browser' },
  code: { zh: '授权码', en: 'Code' },
  device: { zh: '设备码', en: 'Device code' },
  finishing: { zh: '完成中', en: 'Finishing' },
  failed: { zh: '失败', en: 'Failed' },
  other: { zh: '另一个登录', en: 'Another sign-in' },
  refused: { zh: '无法开始', en: 'Can’t start' },
} satisfies Record<string, TextPair>;

type Case = keyof typeof texts;

const url = 'https://auth.example/authorize?client=7Q2P&scope=models';
const expires_at = '2026-12-30T16:40:00Z';

/** What the service answers to a sign-in by the name of its case. */
const LOGINS: Partial<Record<Case, Omit<SubscriptionLogin, 'login_id'>>> = {
  starting: { status: 'starting' },
  browser: { status: 'awaiting_code', method: 'browser', verification_url: url, expires_at },
  code: { status: 'awaiting_code', verification_url: url, expires_at },
  device: {
    ...{ status: 'awaiting_user', method: 'device_code', verification_url: url },
    ...{ user_code: 'KQ7P-2M4X', expires_at },
  },
  finishing: { status: 'exchanging' },
  failed: { status: 'failed', error: 'The sign-in was refused.' },
  other: { status: 'awaiting_code', verification_url: url, account_id: 'sa_1', name: 'Studio' },
};

/**
 * Both models get the same `chatgpt` access, added in one place by the `map`.
 */
const MODELS: Model[] = [
  { name: 'gpt-6.1-luna', display_name: 'GPT-6.1 Luna', vendor: 'openai' },
  { name: 'gpt-6.1-sol', display_name: 'GPT-6.1 Sol', vendor: 'openai' },
].map((model) => ({ ...model, subscription_access: [{ provider: 'chatgpt' }] }));

/**
 * Covers the ways an account can look: default, named, in need of a new sign-in, unnamed, and
 * disconnecting. The last one has a provider that isn't among `available_providers`.
 */
const ACCOUNTS: ModelConfig = {
  auto_source_fallback: true,
  available_providers: ['chatgpt', 'claude', 'copilot'],
  subscriptions: [
    {
      ...{ account_id: 'sa_1', name: 'Personal', provider: 'chatgpt', state: 'active' },
      ...{ is_default: true, plan_label: 'Pro', account_hint: 'lin@…' },
      assistant_model: 'gpt-6.1-luna',
    },
    {
      ...{ account_id: 'sa_2', name: 'Studio', provider: 'chatgpt', state: 'active' },
      ...{ plan_label: 'Plus', account_hint: 'studio@…' },
    },
    {
      ...{ account_id: 'sa_3', name: 'Work', provider: 'claude', state: 'needs_reauth' },
      ...{ plan_label: 'Max', last_error: 'The sign-in was revoked on another device.' },
    },
    { account_id: 'sa_4', provider: 'copilot', state: 'active', login_origin: 'manual' },
    { account_id: 'sa_5', provider: 'opencode', state: 'active', disconnecting: true },
  ],
};

/**
 * Stands in for the settings environment with `call` alone; the cast hides the members that are
 * absent, so a component that reads another one gets undefined.
 */
const env = {
  async call(operation: string, { name }: { name?: Case }) {
    // The delay applies to every operation, failures included, and makes loading states visible
    // for a moment.
    await new Promise((resolve) => setTimeout(resolve, 300));
    switch (operation) {
      case 'account.StartSubscriptionLogin': {
        // `refused` has no entry in `LOGINS`, so it ends in the error below. A request without a
        // name does the same.
        const login = name && LOGINS[name];
        if (!login) throw new Error('Not today.');
        // The login is spread last so that its own fields win. For `other` the request name is
        // `other`, but the answer carries the name `Studio` and the account `sa_1`, while
        // `login_id` remains `other`.
        return { login_id: name, name, ...login };
      }
      case 'catalog.ListModels':
        return { items: MODELS };
      case 'catalog.ListManifests': {
        // Names `chatgpt` as the one provider that the `codex` harness supports; no manifest
        // covers the other providers.
        const capabilities = { subscription_providers: ['chatgpt'] };
        return { items: [{ harness: 'codex', status: 'published', capabilities }] };
      }
      case 'assistant.GetAssistantModels':
        return { items: [] };
      default:
        throw new Error('Not today.');
    }
  },
} as unknown as SettingsEnv;

/** The user's subscription accounts, and signing in to one. */
export default function Subscriptions() {
  // Keeps one platform across renders, so the provider's value doesn't change each time.
  const platform = useMemo(() => fakePlatform(), []);
  return (
    <PlatformProvider platform={platform}>
      <SettingsEnvProvider value={env}>
        <Accounts />
      </SettingsEnvProvider>
    </PlatformProvider>
  );
}

/**
 * A component of its own, because its hooks have to run below the platform and settings providers
 * that `Subscriptions` renders.
 */
function Accounts() {
  const t = useT();
  const harnessOf = useHarnessOfProvider();
  const [cfg, setCfg] = useState(ACCOUNTS);
  const [picking, setPicking] = useState(false);
  // Undefined means that no dialog is open; closing and finishing both return to it.
  const [signIn, setSignIn] = useState<Case>();
  const close = () => setSignIn(undefined);
  return (
    <>
      <div className="sgroup">
        <SubscriptionsSection
          cfg={cfg}
          setCfg={setCfg}
          harnessOf={harnessOf}
          picking={picking}
          open
          onPicking={setPicking}
          reload={async () => setCfg(ACCOUNTS)}
        />
      </div>
      <Button onClick={() => setPicking(true)}>{t(commonWords.add)}</Button>
      {(Object.keys(texts) as Case[]).map((name) => (
        <Button key={name} onClick={() => setSignIn(name)}>
          {t(texts[name])}
        </Button>
      ))}
      {signIn && (
        <ConnectDialog
          provider={signIn === 'code' ? 'claude' : 'chatgpt'}
          name={signIn}
          harnessOf={harnessOf}
          onClose={close}
          onDone={close}
        />
      )}
    </>
  );
}
