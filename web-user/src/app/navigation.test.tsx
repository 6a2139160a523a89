import { act, render, screen } from '@testing-library/react';
import { lazy, Suspense } from 'react';
import { MemoryRouter, Route, Routes } from 'react-router';
import { expect, it } from 'vitest';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { AppServicesProvider } from './AppServicesProvider.tsx';
import { useGoToInRouter } from './navigation.ts';

it('leads back to the page in view while another one is still loading', async () => {
  const loaded = Promise.withResolvers<{ default: () => string }>();
  const Slow = lazy(() => loaded.promise);
  function App() {
    useGoToInRouter();
    return (
      <Routes>
        <Route path="/here" element={<p>Here</p>} />
        <Route path="/slow" element={<Slow />} />
      </Routes>
    );
  }
  const { app } = startFakeSessionApp();
  const { goTo } = app.navigation;
  const { container } = render(
    <AppServicesProvider value={app}>
      <MemoryRouter initialEntries={['/here']}>
        <Suspense fallback="Loading">
          <App />
        </Suspense>
      </MemoryRouter>
    </AppServicesProvider>,
  );
  await act(async () => goTo('/slow'));
  screen.getByText('Here');
  await act(async () => goTo('/here'));
  await act(async () => loaded.resolve({ default: () => 'Slow' }));
  expect(container.textContent).toBe('Here');
});
