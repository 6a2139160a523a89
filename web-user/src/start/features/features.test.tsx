import { createStore } from '@qd/core/stores/store.ts';
import { render, screen } from '@testing-library/react';
import type { ReactElement, ReactNode } from 'react';
import { MemoryRouter, Route, useLocation } from 'react-router';
import { expect, it } from 'vitest';
import type { Feature } from '#app/feature.ts';
import { MissingPage } from '#app/late-parts/index.ts';
import { SignedInRoutes } from '../SignedInRoutes.tsx';
import { FEATURES } from './index.ts';
import { featureRoutes, FeatureShellInners, FeatureShellProviders } from './nesting.tsx';
import { FEATURE_ORDER } from './order.ts';

const wrapperOf = (name: string) =>
  function Wrapper({ children }: { children: ReactNode }) {
    return <div data-name={name}>{children}</div>;
  };

function Path() {
  return <p>{useLocation().pathname}</p>;
}

it('holds each feature once, in the fixed order', () => {
  const names = FEATURES.map(({ name }) => name);
  expect(names).toEqual(FEATURE_ORDER.filter((name) => names.includes(name)));
  expect(names.length).toBe(new Set(names).size);
});

it('leaves a way on from each page that can’t be loaded', () => {
  const parts = featureRoutes().map(({ props }) => (props.element as ReactElement).type as object);
  const pages = parts.filter((part) => typeof part === 'function' && 'Missing' in part);
  expect(pages.length).toBeGreaterThan(5);
  for (const { Missing } of pages) expect(Missing).toBe(MissingPage);
});

it('nests the first feature outermost', () => {
  const features: Feature[] = [
    { name: 'a', ShellProvider: wrapperOf('a'), ShellInner: wrapperOf('a-inner') },
    { name: 'b' },
    { name: 'c', ShellProvider: wrapperOf('c'), ShellInner: wrapperOf('c-inner') },
  ];
  const sessions = createStore({ lists: {} });
  render(
    <FeatureShellProviders features={features}>
      <FeatureShellInners
        features={features}
        shell={{ userId: 'u1', sessions, splitRef: { current: null } }}
      >
        Page
      </FeatureShellInners>
    </FeatureShellProviders>,
  );
  const names = [];
  for (let at = screen.getByText('Page'); at.dataset.name; at = at.parentElement!) {
    names.unshift(at.dataset.name);
  }
  expect(names).toEqual(['a', 'c', 'a-inner', 'c-inner']);
});

it.each([
  { address: '/one/2', shown: '/one/2' },
  { address: '/nowhere', shown: '/' },
])('shows $shown for $address', ({ address, shown }) => {
  const features: Feature[] = [
    { name: 'home', routes: () => [<Route key="index" index element={<Path />} />] },
    { name: 'one', routes: () => [<Route key="one" path="one/:id" element={<Path />} />] },
  ];
  render(
    <MemoryRouter initialEntries={[address]}>
      <SignedInRoutes features={features} />
    </MemoryRouter>,
  );
  screen.getByText(shown);
});
