import { SAMPLE_GRANTS } from './agent/seeds/connectors.ts';
import { sampleGithubRepos } from './agent/seeds/githubRepos.ts';
import { SAMPLE_MACHINES } from './agent/seeds/machines.ts';
import {
  OLDER_MODEL_CONFIG,
  SAMPLE_MODEL_CONFIG,
  SAMPLE_USED_WINDOWS,
} from './agent/seeds/models.ts';
import { sampleOrders } from './agent/seeds/orders.ts';
import { SAMPLE_INVENTORIES, SAMPLE_PLUGINS } from './agent/seeds/plugins.ts';
import { modelConfigs, usedWindows } from './modelChoices.ts';
import { connectorGrants } from './connectors/grants.ts';
import { addGithubRepo } from './operations/connectors.ts';
import { machines } from './operations/machines.ts';
import { balances, managedQuotas } from './operations/modelConfig.ts';
import { inventories, plugins } from './operations/plugins.ts';
import { environments, subscriptions } from './operations/workspace.ts';
import { orders } from './orders.ts';
import { diskOf } from './plans.ts';
import { ensureWorkspace, SAMPLE_USER, userOf } from './people.ts';
import { HOME_REGION } from './regions.ts';
import type { ServiceState, Workspace } from './state.ts';

const DAY_MS = 24 * 60 * 60_000;

/** Gives the sample user all that a project needs to run: a plan, machines, models, a GitHub account. */
export function addSampleAccount(state: ServiceState): Workspace {
  const { user_id } = SAMPLE_USER;
  state.users.set(user_id, { ...SAMPLE_USER });
  const workspace = ensureWorkspace(state, SAMPLE_USER);
  const { workspace_id } = workspace;
  environments(state).set(workspace_id, {
    state: 'running',
    egress_ip: '203.0.113.24',
    storage: diskOf('plus', 23),
    vm_admin_state: 'on',
    vm_admin_reported_at: new Date(state.now()).toISOString(),
  });
  const current_period_end = new Date(state.now() + 12 * DAY_MS).toISOString();
  subscriptions(state).set(workspace_id, {
    plus: { state: 'active', runnable: true, plan_id: 'plus', current_period_end },
    subscription: {
      subscription_id: 'sub_lin',
      workspace_id,
      plan_id: 'plus',
      status: 'active',
      payment_channel: 'stripe',
      auto_renew: true,
      cancel_at_period_end: false,
      current_period_end,
      expires_at: current_period_end,
      geo: HOME_REGION.geo_id,
    },
  });
  for (const order of sampleOrders(state.now())) {
    orders(state).set(order.order_no, { ...order, user_id, workspace_id });
  }
  for (const grant of SAMPLE_GRANTS) {
    connectorGrants(state).set(grant.connector_ref, { ...grant, user_id });
  }
  for (const repo of sampleGithubRepos(state.now())) addGithubRepo({ state }, 'con_github', repo);
  modelConfigs(state).set(user_id, SAMPLE_MODEL_CONFIG);
  for (const [account, windows] of Object.entries(SAMPLE_USED_WINDOWS)) {
    usedWindows(state).set(account, windows);
  }
  balances(state).set(user_id, {
    balance_usd: 18.4,
    updated_at: new Date(state.now()).toISOString(),
  });
  managedQuotas(state).set(user_id, {
    state: 'limited',
    limited_window: 'weekly',
    resets_at: new Date(state.now() + 3 * DAY_MS).toISOString(),
  });
  for (const { seenDaysAgo, ...machine } of SAMPLE_MACHINES) {
    machines(state).set(machine.machine_id, {
      ...machine,
      workspace_id,
      ...(seenDaysAgo !== undefined && {
        last_seen_at: new Date(state.now() - seenDaysAgo * DAY_MS).toISOString(),
      }),
    });
  }
  for (const plugin of SAMPLE_PLUGINS) {
    plugins(state).set(plugin.plugin_id, { ...plugin, workspace_id });
  }
  for (const [machineId, inventory] of Object.entries(SAMPLE_INVENTORIES)) {
    inventories(state).set(machineId, inventory);
  }
  return workspace;
}

/** Somebody with a plan, but without a server, whose model sources are those of an older service. */
export function addOlderAccount(state: ServiceState): void {
  const user = userOf(state, 'mia@example.com');
  const { workspace_id } = ensureWorkspace(state, user);
  const current_period_end = new Date(state.now() + 12 * DAY_MS).toISOString();
  subscriptions(state).set(workspace_id, {
    plus: { state: 'active', runnable: true, plan_id: 'plus', current_period_end },
  });
  modelConfigs(state).set(user.user_id, OLDER_MODEL_CONFIG);
  balances(state).set(user.user_id, { balance_usd: 4.2 });
}
