/*
 * Shows the plan's cards, its slot on the account pane, the checkout sheet and the activation that
 * follows a payment. The cards and slots get their data as props. The sheet and the activation are
 * opened by buttons: the chosen name selects a Scene, and envOf turns that into the canned answers
 * given out through SettingsEnvProvider. Only one of the two is open at a time, because a single
 * name in state decides both.
 */
import type { BillingOrder, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { useMemo, useState } from 'react';
import { PlusActivation } from '#account/plus/activation/index.ts';
import { PlusCard, PlusEmptyCard } from '#account/plus/card/index.ts';
import { PlusSheet } from '#account/plus/checkout/index.ts';
import { PlusGem, PlusTag, PlusVendorLogos } from '#account/plus/index.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import type { AsyncData } from '#app/useAsyncData.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { Button } from '#kit/ui/index.ts';
import { AccountPlusSlot } from '#settings/account-pane/AccountPlusSlot.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';

/**
 * What one activation differs in. The detail replaces the whole subscription answer, the order
 * only adds fields to the listed order, and limitMs goes straight to PlusActivation. Whatever is
 * left out falls back to a default.
 */
interface Scene {
  detail?: SubscriptionDetail;
  order?: Partial<BillingOrder>;
  limitMs?: number;
}

const plan = {
  ...{ plan_id: 'plus', status: 'on_sale', os_family: 'linux', price_cents: 4900 },
  ...{ vcpu: 4, memory_gib: 8, disk_gib: 80, traffic_gb_per_month: 1024, geo_selectable: true },
};
const active: SubscriptionDetail = {
  ...{ plus: { state: 'active' }, plan },
  subscription: { geo: 'jp', workspace_id: 'w' },
};

/**
 * The keys are also the labels of the buttons, and 'sheet' must stay free because it opens the
 * checkout. In 'confirming' nothing is set: the subscription is 'none' and the order has no
 * status. The limit of -1 in 'timeout' survives the ?? below, which replaces only null and
 * undefined, while the other scenes get 60_000.
 */
const SCENES: Readonly<Record<string, Scene>> = {
  confirming: {},
  provisioning: { detail: { plus: { state: 'pending' } } },
  success: { detail: active },
  closed: { order: { status: 'closed' } },
  refunded: { order: { status: 'refunded' } },
  canceled: { order: { status: 'closed', closed_reason: 'canceled_by_user' } },
  timeout: { limitMs: -1 },
};

/**
 * Lacks the plus field that a card depends on, so each entry of CARDS adds its own.
 */
const paid = {
  ...{ plan, environment_state: 'running', region_display: 'Tokyo' },
  subscription: { geo: 'jp', payment_channel: 'stripe' },
};
/**
 * Named after the contract's field so that it can be used as a shorthand property, as are the two
 * dates like it below. The grace period ends seven days later.
 */
const current_period_end = '2027-01-18T12:00:00Z';
const grace_until = '2027-01-25T12:00:00Z';
/**
 * Prices are in cents: 9.90 at first and 49.00 on renewal, the same as the regular price.
 */
const introPlan = { ...plan, intro_price_cents: 990, intro_renewal_price_cents: 4900 };

/**
 * The state is the React key of each card, so no two entries may share one. The third sets
 * environment_state after the spread to replace 'running'.
 */
const CARDS: readonly SubscriptionDetail[] = [
  { ...paid, plus: { state: 'active', current_period_end } },
  { ...paid, plus: { state: 'canceled_pending', current_period_end } },
  { ...paid, plus: { state: 'pending' }, environment_state: 'provisioning' },
  { ...paid, plus: { state: 'past_due', grace_until } },
  { plus: { state: 'none' } },
];

const plainPlan = {
  ...{ plan_id: 'starter', name: 'Starter', os_family: 'linux' },
  ...{ price_cents: 2000, gift_quota_usd: 10 },
};
const expires_at = current_period_end;

/** What accounts without plans have. */
const SERVERS: readonly Partial<AsyncData<SubscriptionDetail>>[] = [
  {
    data: {
      ...{ plan: plainPlan, environment_state: 'running' },
      subscription: { status: 'active', auto_renew: true, expires_at },
    },
  },
  {
    data: {
      ...{ plan: plainPlan, environment_state: 'retained' },
      subscription: { status: 'expired', expires_at },
    },
  },
  { data: {} },
  { error: new Error('') },
];

/** The plan in each of its states, buying it, and what may become of the payment. */
export default function Plan() {
  // Empty when nothing is open, otherwise 'sheet' or a key of SCENES.
  const [name, setName] = useState('');
  // Undefined for both the empty name and 'sheet', which keeps the activation closed and gives
  // envOf its defaults.
  const scene = SCENES[name];
  // Keeps the same env until the scene changes; a new object on each render would update every
  // consumer of the context.
  const env = useMemo(() => envOf(scene), [scene]);
  const close = () => setName('');

  // Each slot starts from an idle, empty result and the sample overrides it, so the order of the
  // spreads matters. The JSON keys stay distinct even for the failed one: an Error becomes an
  // empty object, but under 'error' and not 'data'. Retrying an activation goes back to the sheet.
  return (
    <SettingsEnvProvider value={env}>
      <div className="gal-group">
        <PlusTag /> <PlusTag sm /> <PlusVendorLogos n={4} /> <PlusGem />
      </div>
      <div className="gal-group">
        {['sheet', ...Object.keys(SCENES)].map((shown) => (
          <Button key={shown} onClick={() => setName(shown)}>
            {shown}
          </Button>
        ))}
      </div>
      {CARDS.map((detail) => (
        <div key={detail.plus?.state} className="gal-group" style={{ maxWidth: 680 }}>
          <PlusCard detail={detail} reload={nothing} plans={{ plans: [introPlan] }} />
        </div>
      ))}
      <div className="gal-group" style={{ maxWidth: 680 }}>
        <PlusEmptyCard onActivated={close} />
      </div>
      <PlatformProvider platform={platform}>
        <WorkspaceContext value={{ env: null } as WorkspaceState}>
          {SERVERS.map((sub) => (
            <div key={JSON.stringify(sub)} className="gal-group" style={{ maxWidth: 680 }}>
              <AccountPlusSlot
                sub={{ data: undefined, error: undefined, ...idle, ...sub }}
                plans={{ plans: [plainPlan] }}
              />
            </div>
          ))}
        </WorkspaceContext>
      </PlatformProvider>
      {name === 'sheet' && <PlusSheet onClose={close} />}
      {scene && (
        <PlusActivation
          orderNo="T1"
          limitMs={scene.limitMs ?? 60_000}
          external
          onClose={close}
          onStart={close}
          onRetry={() => setName('sheet')}
        />
      )}
    </SettingsEnvProvider>
  );
}

/**
 * Async because it stands in for functions whose result may be awaited, such as reload.
 */
const nothing = async () => undefined;
const idle = { loading: false, reload: nothing, setData: nothing };
const platform = fakePlatform();

/**
 * Without a scene the account has no plan. The order's fields are spread after its number, so
 * 'refunded' lists an order T1 with that status. T1 must match both the orderNo given to
 * PlusActivation and the answer of billing.CreateOrder, or the activation would look for an order
 * that isn't listed.
 */
function envOf({ detail = { plus: { state: 'none' } }, order }: Scene = {}): SettingsEnv {
  const geos = [
    { geo_id: 'jp', city: 'Tokyo', country_code: 'JP' },
    { geo_id: 'fr', city: 'Paris', country_code: 'FR' },
  ];
  const answers: Record<string, unknown> = {
    'billing.GetSubscription': detail,
    'billing.ListOrders': { orders: [{ order_no: 'T1', ...order }] },
    'billing.ListPlans': { plans: [introPlan] },
    'billing.CreateOrder': { order: { order_no: 'T1' }, pay_url: 'https://pay.example/' },
    'account.GetBalance': { balance_usd: 12.5 },
    'lifecycle.ListGeos': { geos },
    'lifecycle.GetEnvironment': { state: 'running', egress_ip: '203.0.113.24' },
  };
  // Looks at the operation alone and ignores the request. An operation that isn't listed resolves
  // to undefined.
  const call = async (operation: string) => answers[operation];
  return { call, openExternal: () => undefined } as unknown as SettingsEnv;
}
