import type { EffortLevel } from '@qd/contracts/common.ts';
import type { Model, ModelChoiceGroup, ModelChoices, ModelConfig } from '@qd/contracts/models.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useMemo, useState, type ReactNode } from 'react';
import { createAccountDataService } from '#app/accounts/index.ts';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import {
  AutoFallbackNotice,
  buildModelChoiceSections,
  ModelDisplay,
  ModelSwitchPicker,
  NewTaskModelPicker,
  PausedSourceNotice,
  type ModelChoice,
  type NewTaskChoice,
} from '#models/model-choice/index.ts';
import {
  ModelSourceTabs,
  tabOfChoice,
  type ModelSourceTabsProps,
  type ModelTab,
} from '#models/model-choice/menu/index.ts';

const texts = {
  pickers: { zh: '新任务', en: 'New tasks' },
  session: { zh: '对话里', en: 'In a chat' },
  notices: { zh: '额度用完', en: 'Sources that run out' },
  menu: { zh: '模型菜单', en: 'The model menu' },
  limit: { zh: '订阅额度用完', en: 'A used-up subscription' },
  removed: { zh: '账号已断开', en: 'A disconnected account' },
} satisfies Record<string, TextPair>;

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] satisfies EffortLevel[];
const model = (display_name: string, vendor: string, fields: Partial<Model> = {}): Model => ({
  name: display_name.toLowerCase().replaceAll(' ', '-'),
  ...{ display_name, vendor, status: 'available', tier: 'recommended', ...fields },
});
const opus = model('Claude Opus 5.5', 'anthropic', { reasoning_efforts: EFFORTS });
const haiku = model('Claude Haiku 5.5', 'anthropic');
const sol = model('GPT-6.1 Sol', 'openai', { reasoning_efforts: [...EFFORTS, 'ultra'] });
const flash = model('Gemini 3.8 Flash', 'google', {
  choice_available: false,
  choice_unavailable_cause: 'gateway_responses_unsupported',
});

const subscription = (source_ref: string, label: string, provider: string): ModelChoiceGroup => ({
  ...{ source: 'user_subscription', source_ref, label, provider, plan_label: 'Pro' },
  models: provider === 'claude' ? [opus, haiku] : [sol],
});
const key = (source_ref: string, label: string, degraded = false): ModelChoiceGroup => ({
  ...{ source: 'user_api_key', source_ref, label, vendor: 'openai', degraded },
  models: [sol],
});
const platform: ModelChoiceGroup = {
  ...{ source: 'gateway_issued', is_default_source: true },
  models: [opus, sol, flash],
};

const CHOICES: Record<string, ModelChoices> = {
  claude_code: {
    groups: [
      subscription('sa_1', 'Home', 'claude'),
      subscription('sa_2', 'Studio', 'claude'),
      platform,
    ],
    unavailable_subscriptions: [
      { source_ref: 'sa_4', provider: 'copilot', plan_label: 'Free', cause: 'plan_not_covered' },
      { source_ref: 'sa_5', provider: 'glm', cause: 'harness_unsupported' },
    ],
  },
  codex: {
    groups: [
      subscription('sa_3', 'Work', 'chatgpt'),
      key('k1', 'Team'),
      key('k2', 'Trial', true),
      platform,
    ],
  },
};

const account = (account_id: string, name: string, plan_label: string) => ({
  ...{ account_id, name, plan_label, provider: 'claude', state: 'active' },
});
const CONFIG: ModelConfig = {
  active_source: 'tolvenar',
  subscriptions: [
    account('sa_1', 'Home', 'Max'),
    account('sa_2', 'Studio', 'Pro'),
    account('sa_6', 'Lab', 'Pro'),
  ],
  auto_source_fallback: false,
};

const ANSWERS: Record<string, (body: { harness?: string }) => unknown> = {
  'account.GetModelConfig': () => CONFIG,
  'account.SetAutoSourceFallback': () => ({ ...CONFIG, auto_source_fallback: true }),
  'catalog.ListManifests': () => ({
    items: Object.keys(CHOICES).map((harness) => ({ harness, status: 'published' })),
  }),
  'catalog.ListModelChoices': ({ harness = '' }) => CHOICES[harness],
  'catalog.ListModels': () => ({ items: [opus, sol] }),
};

/** Answers from the samples above, and keeps nothing. */
function sampleApp(): AppServices {
  const stores = createStores();
  const call = (async (operation: string, body: object) =>
    ANSWERS[operation]?.(body) ?? {}) as AppServices['api']['call'];
  const storage = { get: async () => undefined, set: async () => undefined };
  const registries = createRegistries<ReactNode>();
  registries.settingsPanes.register({
    ...{ id: 'account', group: 'personal', label: 'Account' },
    view: () => null,
  });
  const app = {
    ...{ stores, registries, api: { call }, bus: createCommandBus(), platform: { storage } },
    account: createAccountDataService({ call, now: Date.now, store: stores.account }),
  };
  app.bus.handle('settings.open', () => undefined);
  return app as unknown as AppServices;
}

/** With what tasks run: the chips, each tab of their menu in its states, and the notices. */
export default function Models() {
  const t = useT();
  const [app] = useState(sampleApp);
  return (
    <AppServicesProvider value={app}>
      <Group title={texts.pickers}>
        <NewTask start={{ harness: 'claude_code', model: opus.name }} />
        <NewTask start={{ harness: 'codex', model: sol.name, effort: 'ultra' }} />
        <NewTask start={{ harness: 'codex' }} />
      </Group>
      <Group title={texts.session}>
        <InSession model={opus.name} effort="xhigh" />
        <InSession model={haiku.name} effort="high" />
        <div className="gal-line">
          <ModelDisplay harness="claude_code" model={opus.name} effort="high" />
        </div>
      </Group>
      <Group title={texts.notices}>
        <AutoFallbackNotice
          session={{ session_id: 's1', state: 'idle', source_fallback: { exhausted: true } }}
        />
        <div className="gal-line">
          <Paused reason="quota_exhausted">{t(texts.limit)}</Paused>
          <Paused reason="subscription_account_removed">{t(texts.removed)}</Paused>
        </div>
      </Group>
      <Group title={texts.menu}>
        <div className="gal-line gal-still">
          <Tabs tab="plus" selected={{ model: opus.name, source: 'gateway_issued' }} />
          <Tabs
            tab="sub"
            selected={{
              ...{ model: opus.name, source: 'user_subscription' },
              ...{ provider: 'claude', ref: 'sa_2' },
            }}
          />
          <Tabs tab="key" harness="codex" selected={{ model: sol.name, source: 'user_api_key' }} />
          <Tabs tab="key" isHarnessFixed />
          <Tabs tab="sub" plusLocked onUpgrade={() => undefined} />
          <Tabs tab="plus" configPending />
          <Tabs tab="sub" groups={[platform]} others={[]} />
        </div>
      </Group>
    </AppServicesProvider>
  );
}

function Group({ title, children }: { title: TextPair; children: ReactNode }) {
  const t = useT();
  return (
    <div className="gal-group">
      <h2>{t(title)}</h2>
      <div className="gal-stack">{children}</div>
    </div>
  );
}

const CAPABILITIES = { supports_ultracode: true, reported: true };

function NewTask({ start }: { start: NewTaskChoice }) {
  const [value, setValue] = useState(start);
  const [ultracode, setUltracode] = useState(false);
  return (
    <div className="gal-line">
      <NewTaskModelPicker
        value={value}
        onChange={setValue}
        caps={CAPABILITIES}
        ultracode={ultracode}
        onUltracode={setUltracode}
      />
    </div>
  );
}

function InSession({ model: name, effort }: { model: string; effort: EffortLevel }) {
  const [session, setSession] = useState({
    ...({ session_id: name, state: 'idle', harness: 'claude_code', model: name } as const),
    ...{ credential_source: 'user_subscription', subscription_provider: 'claude' },
    ...{ source_ref: 'sa_1', reasoning_effort: effort },
  });
  return (
    <div className="gal-line">
      <ModelSwitchPicker
        session={session}
        onEffort={(reasoning_effort) => setSession({ ...session, reasoning_effort })}
        onSwitch={({ model: next }) => setSession({ ...session, model: next })}
        preview={async () => ({ used_tokens: 185_000, target_context_window: 200_000 })}
        onNewTaskWithHarness={() => undefined}
      />
    </div>
  );
}

function Paused({ reason, children }: { reason: string; children: ReactNode }) {
  const [openings, setOpenings] = useState(0);
  return (
    <>
      <Button onClick={() => setOpenings(openings + 1)}>{children}</Button>
      {openings > 0 && (
        <PausedSourceNotice
          session={{
            ...{ session_id: 's1', state: 'paused', pause_reason: reason, model: opus.name },
            ...{ credential_source: 'user_subscription', last_turn_at: String(openings) },
            pause_detail: {
              ...{ subscription_provider: 'claude', subscription_account_id: 'sa_1' },
              window: 'five_hour',
            },
          }}
          onSwitch={async () => undefined}
        />
      )}
    </>
  );
}

interface TabsProps extends Partial<ModelSourceTabsProps> {
  tab: ModelTab;
  selected?: ModelChoice;
  groups?: ModelChoiceGroup[];
}

/** One tab of the menu, at rest. */
function Tabs({ tab: start, harness = 'claude_code', selected = {}, groups, ...rest }: TabsProps) {
  const t = useT();
  const [tab, setTab] = useState(start);
  const { sections, others } = useMemo(() => {
    const build = ({ groups: own = [], unavailable_subscriptions: unavailable }: ModelChoices) =>
      buildModelChoiceSections({ groups: own, unavailable }, t);
    return {
      sections: build(groups ? { groups } : CHOICES[harness]!),
      others: Object.entries(CHOICES)
        .filter(([other]) => other !== harness)
        .map(([other, choices]) => ({ harness: other, sections: build(choices) })),
    };
  }, [groups, harness, t]);
  return (
    <div className="qd-menu model-menu" role="menu">
      <ModelSourceTabs
        sections={sections}
        harness={harness}
        others={others}
        selected={selected}
        currentTab={tabOfChoice(sections, selected)}
        tab={tab}
        onTab={setTab}
        links={{ openSettings: () => undefined, addSource: () => undefined }}
        loading={false}
        configPending={false}
        onPick={() => undefined}
        defaultRow={{ isChecked: !selected.model, onChoose: () => undefined }}
        {...rest}
      />
    </div>
  );
}
