import type { BillingOrder, ListOrdersResponse } from '@qd/contracts/billing.ts';
import type { QueryUsageResponse } from '@qd/contracts/usage.ts';
import { BillingHistory } from '@qd/web-user/account/billing-history/index.ts';
import { UsagePane } from '@qd/web-user/account/usage/index.ts';
import { SettingsEnvProvider, type SettingsEnv } from '@qd/web-user/app/settingsEnv.ts';
import '@qd/web-user/kit/ui/theme/base.css';
import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { longestTask, nextFrame, nextTask } from '../pageTiming.ts';

const ORDERS = 5_000;
const PAGE = 100;
const CHATS = 5_000;
const HOUR_MS = 3_600_000;
const startMs = Date.now();

const orders = Array.from({ length: ORDERS }, (_, index): BillingOrder => {
  const created_at = new Date(startMs - index * HOUR_MS).toISOString();
  return { order_no: `T${index}`, kind: 'renew', status: 'paid', amount_cents: 4900, created_at };
});
const chats = Array.from({ length: CHATS }, (_, index) => ({
  ...{ key: `s${index}`, title: `Chat number ${index}`, cost_usd: (index * 7) % 90 },
  ...{ input_tokens: index * 900, output_tokens: index * 40 },
}));

let lastAnswerMs = 0;

async function call(operation: string, params: { cursor?: string; group_by?: string }) {
  if (operation === 'billing.ListOrders') return pageFrom(Number(params.cursor ?? 0));
  if (operation !== 'usage.Query') return {};
  return { buckets: params.group_by === 'session' ? chats : [] } as QueryUsageResponse;
}

function pageFrom(start: number): ListOrdersResponse {
  const end = start + PAGE;
  lastAnswerMs = performance.now();
  return {
    orders: orders.slice(start, end),
    ...(end < ORDERS && { next_cursor: String(end) }),
  };
}

let root: Root | undefined;

async function open(view: ReactNode, row: string): Promise<void> {
  root?.unmount();
  root = createRoot(document.querySelector('#root')!);
  root.render(
    <SettingsEnvProvider value={{ call } as unknown as SettingsEnv}>{view}</SettingsEnvProvider>,
  );
  while (!document.querySelector(row)) await nextTask();
  await nextFrame();
}

const bench = {
  /** How long after the last answer the first lines are painted, and the longest task of a way down. */
  async orders(): Promise<{ open: number; scroll: number }> {
    await open(<BillingHistory plans={[]} />, '.bl-tbl td button');
    const openMs = performance.now() - lastAnswerMs;
    const list = document.querySelector('.bl-tbl')!;
    async function goDown(): Promise<void> {
      for (let frame = 0; frame < 120; frame += 1) {
        list.scrollTop += 400;
        await nextFrame();
      }
    }
    return { open: openMs, scroll: await longestTask(goDown()) };
  },

  /** How long the page takes to show costs in place of tokens. */
  async metric(): Promise<number> {
    await open(<UsagePane />, '.us-tbl td .cut');
    const button = [...document.querySelectorAll<HTMLElement>('.qd-seg__item')].at(-1)!;
    const startedMs = performance.now();
    button.click();
    await nextFrame();
    return performance.now() - startedMs;
  },
};

declare global {
  interface Window {
    accountBench: typeof bench;
  }
}
window.accountBench = bench;
