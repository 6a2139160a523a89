import type { Model } from '@qd/contracts/models.ts';
import { describe, expect, it } from 'vitest';
import {
  assistantOptions,
  defaultAssistantModel,
  defaultKeyAssistantModel,
} from './assistantDefaults.ts';
import { sortModels } from './modelOrder.ts';

const named = (...names: string[]): Model[] => names.map((name) => ({ name }));
const namesOf = (models: readonly Model[]) => models.map(({ name }) => name);

it('puts small models first, and those without tools last', () => {
  const models = named(
    ...['minimax-m3', 'claude-opus-5-5', 'gemini-3.5-flash-lite', 'doubao-seed-2-0-mini-260428'],
    ...['gpt-6.1-luna', 'anthropic/claude-haiku-5-5'],
  );
  const withoutTools = { name: 'claude-haiku-4', supports_tools: false };
  expect(namesOf(sortModels([withoutTools, ...models], 'user_api_key'))).toEqual([
    ...['anthropic/claude-haiku-5-5', 'gpt-6.1-luna', 'doubao-seed-2-0-mini-260428'],
    ...['gemini-3.5-flash-lite', 'minimax-m3', 'claude-opus-5-5', 'claude-haiku-4'],
  ]);
});

it('compares full prices alone, and none on a subscription', () => {
  const price = (name: string, input?: number, output?: number): Model => ({
    ...{ name, input_price_per_mtok_usd: input, output_price_per_mtok_usd: output },
  });
  const models = [price('half', 0), price('dear', 9, 9), price('none'), price('cheap', 1, 2)];
  expect(namesOf(sortModels(models, 'user_api_key'))).toEqual(['cheap', 'dear', 'half', 'none']);
  expect(sortModels(models, 'user_subscription')).toEqual(models);
});

it('gives a subscription the usual model of its provider, else the smallest', () => {
  const models = named('claude-opus-5-5', 'claude-haiku-4', 'claude-haiku-5-5');
  expect(defaultAssistantModel('claude', models)).toBe('claude-haiku-5-5');
  expect(defaultAssistantModel('constructor', models)).toBe('claude-haiku-4');
  expect(defaultAssistantModel('claude', [])).toBeUndefined();
});

describe('defaultKeyAssistantModel', () => {
  const gateway = named('x/y', 'openai/gpt-6.1-luna', 'anthropic/claude-haiku-5-5');
  const kimi = [{ name: 'kimi-mini' }, { name: 'kimi-k2.7-code-highspeed', vendor: 'moonshot-ai' }];
  it.each([
    { models: gateway, format: 'openai', model: 'openai/gpt-6.1-luna' },
    { models: gateway, format: 'anthropic', model: 'anthropic/claude-haiku-5-5' },
    { models: kimi, format: 'openai', model: 'kimi-k2.7-code-highspeed' },
    { models: kimi, format: 'openai', vendor: 'moonshot', model: 'kimi-mini' },
    { models: [], format: 'openai', vendor: 'openai', model: undefined },
  ] as const)('is $model for $format, $vendor', ({ model, ...key }) => {
    expect(defaultKeyAssistantModel(key)).toBe(model);
  });
});

it('offers the default, the user’s models and the four that suit best, each once', () => {
  const listed = named('a', 'b-mini', 'c-flash', 'd-nano', 'e-haiku', 'f');
  const options = assistantOptions({
    ...{ defaultModel: 'c-flash', chosen: ['f', 'c-flash'], listed },
    recordOf: (name) => ({ name, display_name: name.toUpperCase() }),
  });
  expect(options.map(({ display_name }) => display_name)).toEqual([
    ...['C-FLASH', 'F', 'E-HAIKU', 'B-MINI', 'D-NANO'],
  ]);
});
