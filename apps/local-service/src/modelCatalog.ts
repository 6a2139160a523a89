/*
 * Holds the fixed tables that say which models exist, which subscriptions include which vendors,
 * and which agents can run on them. `modelChoices.ts` reads them to work out what a user can pick.
 * They are built once, when the module loads, and from top to bottom: the usual platform models
 * are filtered out of `MODELS` and the manifests are worked out from `PROVIDERS`, so a table has
 * to stand above whatever is derived from it. The order within `MODELS` counts too, because the
 * search for a default model takes the first match.
 */
import type { HarnessId } from '@qd/contracts/common.ts';
import type { HarnessManifest, Model } from '@qd/contracts/models.ts';

const CLAUDE_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'];
/**
 * The two GPT-6.1 entries share this one array, so a change made to it in place would show in
 * both.
 */
const GPT_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'ultra'];

/** Every model that some source offers, the best of each vendor first. */
export const MODELS: readonly Model[] = [
  {
    name: 'claude-opus-5-5',
    display_name: 'Opus 5.5',
    vendor: 'anthropic',
    tier: 'recommended',
    context_window: 1_000_000,
    reasoning_efforts: CLAUDE_EFFORTS,
    default_effort: 'high',
    ultracode_available: true,
    input_price_per_mtok_usd: 5,
    output_price_per_mtok_usd: 25,
  },
  {
    name: 'claude-sonnet-5-5',
    display_name: 'Sonnet 5.5',
    vendor: 'anthropic',
    context_window: 200_000,
    reasoning_efforts: ['low', 'medium', 'high'],
    input_price_per_mtok_usd: 3,
    output_price_per_mtok_usd: 15,
  },
  {
    name: 'claude-haiku-5-5',
    display_name: 'Haiku 5.5',
    vendor: 'anthropic',
    context_window: 200_000,
    input_price_per_mtok_usd: 1,
    output_price_per_mtok_usd: 5,
  },
  {
    name: 'gpt-6.1-sol',
    display_name: 'GPT-6.1 Sol',
    vendor: 'openai',
    tier: 'recommended',
    context_window: 400_000,
    reasoning_efforts: GPT_EFFORTS,
    input_price_per_mtok_usd: 4,
    output_price_per_mtok_usd: 20,
  },
  {
    name: 'gpt-6.1-luna',
    display_name: 'GPT-6.1 Luna',
    vendor: 'openai',
    context_window: 400_000,
    reasoning_efforts: GPT_EFFORTS,
    default_effort: 'medium',
    input_price_per_mtok_usd: 1,
    output_price_per_mtok_usd: 6,
  },
  {
    name: 'gpt-5.5-mini',
    display_name: 'GPT-5.5 Mini',
    vendor: 'openai',
    context_window: 128_000,
    reasoning_efforts: ['medium'],
    input_price_per_mtok_usd: 0.3,
    output_price_per_mtok_usd: 1.2,
  },
  {
    name: 'gpt-5',
    display_name: 'GPT-5',
    vendor: 'openai',
    status: 'retired',
    context_window: 128_000,
  },
  {
    name: 'gemini-3.8-flash',
    display_name: 'Gemini 3.8 Flash',
    vendor: 'google',
    tier: 'recommended',
    context_window: 1_000_000,
    reasoning_efforts: ['low', 'medium', 'high'],
    // Of an older version of the model; clients take the middle one.
    default_effort: 'minimal',
    input_price_per_mtok_usd: 0.5,
    output_price_per_mtok_usd: 3,
  },
  {
    name: 'deepseek-v4-pro',
    display_name: 'DeepSeek V4 Pro',
    vendor: 'deepseek',
    tier: 'recommended',
    context_window: 128_000,
    reasoning_efforts: ['high', 'max'],
    input_price_per_mtok_usd: 0.4,
    output_price_per_mtok_usd: 1.6,
  },
].map((model) => ({ status: 'available', ...model }));

/** What the platform offers until the user chooses. */
export const USUAL_PLATFORM_MODELS: readonly string[] = MODELS.filter(
  ({ tier }) => tier === 'recommended',
).map(({ name }) => name);

/** The platform's models that need a paid plan. */
export const PLAN_MODELS: ReadonlySet<string> = new Set(['claude-opus-5-5', 'gpt-6.1-sol']);

/** The platform can't pass these on in the form that the agent speaks. */
export const WITHOUT_RESPONSES: Readonly<Partial<Record<string, readonly string[]>>> = {
  codex: ['gemini-3.8-flash'] satisfies string[],
};

/**
 * Joins the two sides of a subscription: `vendors` is matched against a model's `vendor`,
 * `harnesses` against the agent that is asked for. No match on either side blocks the account.
 */
interface Provider {
  name: string;
  /** Whose models a subscription there includes. */
  vendors: readonly string[];
  /** The agents that can run on it. */
  harnesses: readonly HarnessId[];
}

/**
 * The keys are the ids that accounts carry as `provider`. An entry whose vendors have no model in
 * `MODELS` is still listed, but its accounts are blocked: `glm` with `claude_code` passes the
 * check of the agent, then ends as `no_models`, because no model has the vendor `zhipu`.
 */
export const PROVIDERS: Readonly<Record<string, Provider>> = {
  chatgpt: { name: 'ChatGPT', vendors: ['openai'], harnesses: ['codex', 'opencode', 'pi'] },
  claude: { name: 'Claude', vendors: ['anthropic'], harnesses: ['claude_code'] },
  opencode: { name: 'OpenCode', vendors: ['anthropic', 'openai'], harnesses: ['opencode'] },
  copilot: {
    name: 'GitHub Copilot',
    vendors: ['anthropic', 'openai'],
    harnesses: ['opencode', 'pi'],
  },
  glm: { name: 'GLM', vendors: ['zhipu'], harnesses: ['claude_code', 'opencode'] },
};

/** Their subscriptions can't be used by agents. */
export const PLANS_WITHOUT_AGENTS: ReadonlySet<string> = new Set(['Free']);

/** The agents that there are. One isn't offered yet. */
export const MANIFESTS: readonly HarnessManifest[] = [
  manifest('claude_code'),
  manifest('codex'),
  manifest('opencode'),
  manifest('hermes', 'draft'),
  manifest('deepseek_dsh'),
  manifest('pi'),
];

/**
 * Being a function declaration, it can be called further up, but it reads `PROVIDERS` when it
 * runs. That table must be initialised before the first call, or loading the module throws.
 */
function manifest(harness: HarnessId, status = 'published'): HarnessManifest {
  // Derived, so that a provider added above appears in the manifests of its agents by itself.
  // `opencode` gets `chatgpt`, `opencode`, `copilot` and `glm`; `hermes` and `deepseek_dsh` are in
  // no entry and get an empty list.
  const subscription_providers = Object.keys(PROVIDERS).filter((provider) =>
    PROVIDERS[provider]?.harnesses.includes(harness),
  );
  return { harness, status, capabilities: { subscription_providers } };
}
