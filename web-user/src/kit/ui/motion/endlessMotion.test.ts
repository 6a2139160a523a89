import { expect, it } from 'vitest';

const files = import.meta.glob<string>('../../../**/*.css', {
  query: '?raw',
  import: 'default',
  eager: true,
});
const styles = Object.values(files).join('\n');

// All else is worked out by the thread that also scrolls and types, at each frame; in SVG also
// `translate`, `rotate` and `scale`.
it('lets endless motion change only what the compositor moves by itself', () => {
  const animations = [...styles.matchAll(/animation:([^;}]*)/g)].flatMap(([, list = '']) =>
    list.split(','),
  );
  const endless = animations
    .filter((animation) => animation.includes('infinite'))
    .map((animation) => /[a-z][\w-]*/.exec(animation)?.[0]);
  const keyframes = styles.matchAll(/@keyframes ([\w-]+) \{((?:[^{}]*\{[^{}]*\})*)/g);
  const changed = [...keyframes]
    .filter(([, name]) => endless.includes(name))
    .flatMap(([, name, steps = '']) =>
      [...steps.matchAll(/([\w-]+):/g)].map(([, property]) => ({ name, property })),
    );

  expect(changed.length).toBeGreaterThanOrEqual(new Set(endless).size);
  expect(
    changed.filter(({ property = '' }) => !['opacity', 'transform'].includes(property)),
  ).toEqual([]);
});
