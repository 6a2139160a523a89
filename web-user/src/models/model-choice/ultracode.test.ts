import type { Model } from '@qd/contracts/models.ts';
import { describe, expect, it } from 'vitest';
import { ultracodeBlock, ultracodeBlockText } from './ultracode.ts';

describe('Ultracode', () => {
  const model: Model = { name: 'm', reasoning_efforts: ['high', 'xhigh'] };
  const possible = {
    harness: 'claude_code',
    capabilities: { supports_ultracode: true, reported: true },
    source: 'gateway_issued',
    model,
  };
  const refused: Model = { ...model, ultracode_available: false };

  it.each([
    { change: {}, cause: null },
    { change: { harness: 'codex' }, cause: 'not_claude_code' },
    { change: { capabilities: {} }, cause: 'capability_missing' },
    { change: { model: undefined }, cause: 'model_not_selected' },
    { change: { source: undefined }, cause: 'source_not_eligible' },
    { change: { model: { name: 'm' } }, cause: 'model_efforts_unknown' },
    { change: { model: { name: 'm', reasoning_efforts: ['max'] } }, cause: 'no_xhigh' },
    { change: { model: { name: 'm', ultracode_available: true } }, cause: null },
    { change: { model: refused }, cause: 'source_not_eligible' },
    { change: { model: { ...refused, reasoning_efforts: ['low'] } }, cause: 'no_xhigh' },
    {
      change: { model: { ...refused, ultracode_unavailable_cause: 'region_closed' } },
      cause: 'region_closed',
    },
  ])('with $change is blocked by $cause', ({ change, cause }) => {
    expect(ultracodeBlock({ ...possible, ...change })).toBe(cause);
  });

  it('always says why, also for a cause that only a newer service knows', () => {
    const text = (cause: string, reported = true) => ultracodeBlockText(cause, { reported })?.en;
    expect(text('capability_missing', false)).toMatch(/once your cloud server is ready/);
    expect(text('capability_missing')).toMatch(/This environment’s/);
    expect(text('constructor')).toMatch(/doesn’t support Ultracode/);
  });
});
