import type { Plan } from '@qd/contracts/billing.ts';

const SERVER = {
  os_family: 'linux',
  os_image_label: 'Ubuntu 24.04',
  public_ip: true,
  vcpu: 4,
  memory_gib: 8,
  disk_gib: 100,
  traffic_gb_per_month: 2048,
  currency: 'USD',
  period_days: 30,
  gift_quota_usd: 10,
} satisfies Partial<Plan>;

const MODELS = { vendors: ['openai', 'anthropic', 'deepseek', 'gemini', 'zai'] };

/** What can be bought, or could once. The first one is what is offered. */
export const PLANS: readonly Plan[] = [
  {
    ...SERVER,
    plan_id: 'plus',
    name: 'Plus',
    status: 'on_sale',
    size_tier: 'standard',
    geo_selectable: true,
    included_model_plan: MODELS,
    price_cents: 4900,
    intro_price_cents: 990,
    intro_renewal_price_cents: 4900,
  },
  {
    ...SERVER,
    plan_id: 'plus_trial',
    name: 'Plus trial',
    status: 'on_sale',
    size_tier: 'standard',
    geo_selectable: true,
    included_model_plan: MODELS,
    price_cents: 4900,
    test_price_cents: 100,
  },
  {
    ...SERVER,
    plan_id: 'server_us',
    name: 'Large',
    status: 'on_sale',
    size_tier: 'large',
    region: 'us-east',
    vcpu: 8,
    memory_gib: 16,
    price_cents: 7900,
  },
  {
    ...SERVER,
    plan_id: 'server_old',
    // One that a spreadsheet takes for a formula.
    name: '=1+1 "x"',
    status: 'off_sale',
    size_tier: 'small',
    region: 'eu-central',
    vcpu: 2,
    memory_gib: 4,
    price_cents: 2000,
  },
];

/** What the next payment for a plan takes. */
export function firstPriceOf(plan: Plan): number {
  return plan.test_price_cents ?? plan.intro_price_cents ?? plan.price_cents ?? 0;
}

const GIBIBYTE = 1024 ** 3;

/** The disk of a plan's server, of which so much is in use. */
export function diskOf(planId: string | undefined, usedGib: number) {
  const { disk_gib = SERVER.disk_gib } = PLANS.find(({ plan_id }) => plan_id === planId) ?? {};
  return { used_bytes: usedGib * GIBIBYTE, total_bytes: disk_gib * GIBIBYTE };
}
