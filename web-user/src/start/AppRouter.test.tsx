import { act, render, screen } from '@testing-library/react';
import { lazy, Suspense } from 'react';
import { Route, Routes, useNavigate, type NavigateFunction } from 'react-router';
import { beforeEach, expect, it } from 'vitest';
import { AppRouter } from './AppRouter.tsx';

beforeEach(() => {
  window.location.hash = '#/first?task=1';
});

it('leads nobody back who has gone on while the next page still loads', async () => {
  const next = Promise.withResolvers<{ default: () => string }>();
  const Next = lazy(() => next.promise);
  let navigate!: NavigateFunction;
  function First() {
    navigate = useNavigate();
    return 'First';
  }
  render(
    <AppRouter>
      <Suspense>
        <Routes>
          <Route path="first" element={<First />} />
          <Route path="next" element={<Next />} />
        </Routes>
      </Suspense>
    </AppRouter>,
  );
  await act(async () => navigate('/first', { replace: true }));
  expect(window.location.hash).toBe('#/first');

  await act(async () => navigate('/next'));
  screen.getByText('First');
  await act(async () => navigate('/first?tidy', { replace: true }));
  expect(window.location.hash).toBe('#/next');

  await act(async () => next.resolve({ default: () => 'Next' }));
  await screen.findByText('Next');
  await act(async () => navigate('/next?tidy', { replace: true }));
  expect(window.location.hash).toBe('#/next?tidy');
});
