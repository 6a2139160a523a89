import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { ContextRing } from './ContextRing.tsx';
import { contextWindowOf } from './contextWindow.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

it.each([
  { used: undefined, max: 200_000, text: 'No context used yet' },
  { used: 999, max: undefined, text: 'Context used: 999 tokens' },
  { used: 12_345, max: undefined, text: 'Context used: 12.3k tokens' },
  { used: 2_000_000, max: undefined, text: 'Context used: 2M tokens' },
  { used: 100, max: 1_000_000, arc: '2 100', text: 'Context 1% used · 0K / 1M tokens' },
  { used: 150_000, max: 200_000, arc: '75 100', text: 'Context 75% used · 150K / 200K tokens' },
  {
    used: 2_500_000,
    max: 1_500_000,
    arc: '100 100',
    isHigh: true,
    text: 'Context 100% used · 1.5M / 1.5M tokens · auto-compacts near the limit',
  },
])('$used of $max: $text', ({ used, max, arc = null, isHigh = false, text }) => {
  render(<ContextRing used={used} max={max} />);
  const ring = screen.getByRole('img', { name: text });
  const drawn = ring.querySelector('[stroke-dasharray]');
  expect(drawn?.getAttribute('stroke-dasharray') ?? null).toBe(arc);
  expect(drawn?.classList.contains('is-high') ?? false).toBe(isHigh);
});

it.each([
  { model: 'opus', size: 1 },
  { model: 'opus-20260101', size: 2 },
  { model: 'opus-20250101[1m]', size: 1 },
  { model: undefined, harness_model: 'opus', size: 1 },
  { model: 'sonnet', size: undefined },
  { model: 'unsized', size: undefined },
])('knows the window of $model', ({ size, ...session }) => {
  const models = [
    { name: 'opus', context_window: 1 },
    { name: 'opus-20260101', context_window: 2 },
    { name: 'unsized', context_window: 0 },
  ];
  expect(contextWindowOf(fakeSession(session), models)).toBe(size);
});
