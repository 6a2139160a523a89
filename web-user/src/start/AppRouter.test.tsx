import { act, render, screen } from '@testing-library/react';
import { lazy, Suspense, useState } from 'react';
import { Link, Route, Routes, useLocation, useNavigate, type NavigateFunction } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Dialog } from '#kit/ui/index.ts';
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

it.each([390, 1280])(
  'closes a dialog by Back before it leaves the page, at %i px',
  async (width) => {
    await page.viewport(width, 800);
    window.location.hash = '#/before';
    await vi.waitFor(() => expect(window.history.state).toBeNull());
    window.location.hash = '#/first';
    function Page() {
      const [isOpen, setOpen] = useState(false);
      return (
        <>
          {useLocation().pathname}
          <button onClick={() => setOpen(true)}>Open</button>
          <Link to="/next">Next</Link>
          {isOpen && (
            <Dialog title="Dialog" closable onClose={() => setOpen(false)}>
              Text
            </Dialog>
          )}
        </>
      );
    }
    render(
      <AppRouter>
        <Page />
      </AppRouter>,
    );
    const press = (name: string) => act(async () => screen.getByText(name).click());
    const dialog = () => screen.queryByRole('dialog');
    async function goBack(path: string): Promise<void> {
      await act(async () => window.history.back());
      await vi.waitFor(() => {
        expect(dialog()).toBeNull();
        expect(window.location.hash).toBe(`#${path}`);
        screen.getByText(path, { exact: false });
      });
    }

    // Closed in another way, it leaves nothing to go back to.
    await press('Open');
    await act(async () => screen.getByRole('button', { name: '关闭' }).click());
    await press('Next');
    await press('Open');
    await goBack('/next');
    await goBack('/first');
    await goBack('/before');
  },
);
