import { act, fireEvent, render, screen } from '@testing-library/react';
import { lazy, Suspense, useState } from 'react';
import { Link, Route, Routes, useLocation, useNavigate, type NavigateFunction } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useForm } from '#app/typed/index.ts';
import { Dialog } from '#kit/ui/index.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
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
    <AppRouter platform={fakePlatform()}>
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
      <AppRouter platform={fakePlatform()}>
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

it('stays on the page when a dialog closes while the browser is slow', async () => {
  await page.viewport(390, 800);
  window.location.hash = '#/before';
  await vi.waitFor(() => expect(window.history.state).toBeNull());
  window.location.hash = '#/first';
  const go = window.history.go.bind(window.history);
  const late = vi
    .spyOn(window.history, 'go')
    .mockImplementation((steps) => void setTimeout(go, 300, steps));
  const shown = (isOpen: boolean) => (
    <AppRouter platform={fakePlatform()}>
      {isOpen && (
        <Dialog title="Dialog" closable onClose={() => {}}>
          Text
        </Dialog>
      )}
    </AppRouter>
  );
  const { rerender } = render(shown(true));
  await vi.waitFor(() => expect(window.history.state).toHaveProperty('isSecond'));
  rerender(shown(false));
  await vi.waitFor(() => expect(window.history.state).not.toHaveProperty('isSecond'));
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(window.location.hash).toBe('#/first');
  late.mockRestore();
});

it('asks before a page goes on which something that exists was changed, and stays as the user wishes', async () => {
  const { app } = startFakeSessionApp();
  const answers: boolean[] = [];
  const confirm = vi
    .spyOn(app.platform, 'confirm')
    .mockImplementation(async () => answers.shift()!);
  function Settings() {
    const { values, change } = useForm('name', { name: 'Shop' }, { isEdit: true });
    return <input value={values.name} onChange={({ target }) => change({ name: target.value })} />;
  }
  function Page() {
    const { pathname } = useLocation();
    return (
      <>
        {pathname}
        {pathname === '/first' && <Settings />}
        <Link to="/first">First</Link>
        <Link to="/next">Next</Link>
      </>
    );
  }
  window.location.hash = '#/before';
  render(
    <AppServicesProvider value={app}>
      <AppRouter platform={app.platform}>
        <Page />
      </AppRouter>
    </AppServicesProvider>,
  );
  const field = () => screen.getByRole<HTMLInputElement>('textbox');
  const steps = {
    next: async () => screen.getByText('Next').click(),
    back: async () => window.history.back(),
    typed: async () => void (window.location.hash = '#/other'),
  };
  async function leave(how: keyof typeof steps, to: string, answer: boolean) {
    answers.push(answer);
    await act(steps[how]);
    await vi.waitFor(() => {
      expect(answers).toEqual([]);
      expect(window.location.hash).toBe(`#${to}`);
      screen.getByText(to, { exact: false });
    });
  }
  const write = () => fireEvent.change(field(), { target: { value: 'Shop 2' } });

  await act(async () => screen.getByText('First').click());
  write();
  for (const how of ['next', 'back', 'typed'] as const) await leave(how, '/first', false);
  expect(field().value).toBe('Shop 2');
  await leave('next', '/next', true);
  await act(steps.back);
  await vi.waitFor(() => expect(field().value).toBe('Shop'));
  write();
  await leave('back', '/before', true);
  expect(confirm).toHaveBeenCalledTimes(5);
});
