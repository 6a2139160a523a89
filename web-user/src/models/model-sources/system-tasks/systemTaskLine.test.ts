import type { ModelConfig } from '@qd/contracts/models.ts';
import type { SystemTaskModel } from '@qd/contracts/modelSources.ts';
import { formatMessage } from '@qd/core/text.ts';
import { expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import { systemTaskLine } from './systemTaskLine.ts';

const t: Translate = (text, values) => formatMessage(text, 'en', values);
const config: ModelConfig = {
  subscriptions: [{ account_id: 'a1', provider: 'claude', name: 'Work', state: 'active' }],
  byoks: [
    { byok_id: 'plan', managed_by: 'system', label: 'Models' },
    { byok_id: 'k1', label: 'Router' },
  ],
};
const info = new Map([['m', { name: 'm', display_name: 'Mini 5' }]]);
const subscription = { effective_source: 'subscription', subscription_provider: 'claude' };

it.each<[Partial<SystemTaskModel>, string]>([
  [{ effective_source: 'system_default', reasoning_effort: 'low' }, 'Mini 5 · Plus · Effort Low'],
  [{ ...subscription, source_ref: 'sa_a1' }, 'Mini 5 · Subscription (Work)'],
  [{ ...subscription, source_ref: 'gone' }, 'Mini 5 · Subscription (Claude)'],
  [{ effective_source: 'byok', source_ref: 'plan' }, 'Mini 5 · Plus'],
  [{ effective_source: 'byok', source_ref: 'k1' }, 'Mini 5 · BYOK (Router)'],
  [{ effective_source: 'byok', source_ref: 'gone' }, 'Mini 5 · BYOK'],
  [{ effective_source: 'toString', model: 'new' }, 'new · toString'],
])('%j reads %s', (item, line) => {
  const task = { purpose: 'assistant', model: 'm', effective_source: '', ...item };
  expect(systemTaskLine(task, { config, info }, t)).toBe(line);
});
