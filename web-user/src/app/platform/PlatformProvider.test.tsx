import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { definePlatform } from './definePlatform.ts';
import { ExternalLink } from './ExternalLink.tsx';
import { PlatformProvider, usePlatform } from './PlatformProvider.tsx';

it('gives the capabilities of the moment, and a new object only when they change', () => {
  let report: ((caps: Partial<PlatformCaps>) => void) | undefined;
  const platform = definePlatform({
    onCapabilitiesChanged: (listener) => {
      report = listener;
      return () => {
        report = undefined;
      };
    },
  });
  const seen = new Set<unknown>();
  function Caps() {
    const value = usePlatform();
    seen.add(value);
    return <p>{value.caps.canRunLocal ? 'local' : 'cloud'}</p>;
  }
  const tree = (
    <PlatformProvider platform={platform}>
      <Caps />
    </PlatformProvider>
  );

  const { rerender, unmount } = render(tree);
  rerender(tree);
  expect(seen.size).toBe(1);

  act(() => report?.({ canRunLocal: true }));
  screen.getByText('local');
  expect(seen.size).toBe(2);
  unmount();
  expect(report).toBeUndefined();
});

it('opens links outside the page, and unsafe ones not at all', () => {
  const openExternal = vi.fn();
  render(
    <PlatformProvider platform={definePlatform({ openExternal })}>
      <ExternalLink href="https://example.com/a" className="link">
        Docs
      </ExternalLink>
      <ExternalLink href="javascript:alert(1)">Trap</ExternalLink>
    </PlatformProvider>,
  );

  const link = screen.getByRole('link', { name: 'Docs' });
  expect(link).toMatchObject({ target: '_blank', rel: 'noreferrer noopener', className: 'link' });
  expect(fireEvent.click(link)).toBe(false);
  expect(fireEvent.click(screen.getByText('Trap'))).toBe(false);

  expect(screen.queryByRole('link', { name: 'Trap' })).toBeNull();
  expect(openExternal.mock.calls).toEqual([['https://example.com/a']]);
});
