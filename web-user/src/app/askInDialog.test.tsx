import { act, render, screen } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { Button, Dialog } from '#kit/ui/index.ts';
import { resetApp } from './appReset.ts';
import { askInDialog, QuestionHost } from './askInDialog.tsx';

const { app } = startFakeSessionApp();
const ask = (title: string) =>
  askInDialog<string>(app, (answer) => (
    <Dialog title={title} onClose={() => answer('left')}>
      <Button onClick={() => answer('yes')}>Yes</Button>
    </Dialog>
  ));

it('asks each question until it is answered, and none of the next user', async () => {
  render(<QuestionHost app={app} />, { wrapper: StrictMode });
  let answers: Promise<string | undefined>[] = [];
  act(() => void (answers = [ask('First'), ask('Second')]));
  await userEvent.click(screen.getAllByRole('button', { name: 'Yes' })[1]!);
  expect(await answers[1]).toBe('yes');
  screen.getByRole('dialog', { name: 'First' });

  await act(() => resetApp(app));
  expect(await answers[0]).toBeUndefined();
  expect(screen.queryByRole('dialog')).toBeNull();

  const { account } = app.stores;
  act(() => account.setAccount({ status: 'signedIn', userId: 'u1' }));
  act(() => void (answers = [ask('Third')]));
  act(() => account.setAccount({ status: 'unknown' }));
  screen.getByRole('dialog', { name: 'Third' });
  act(() => account.setAccount({ status: 'signedIn', userId: 'u2' }));
  expect(await answers[0]).toBeUndefined();
});
