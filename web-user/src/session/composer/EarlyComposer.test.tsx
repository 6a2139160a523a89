import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { typedOf } from '#app/typed/index.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { EarlyComposer } from './EarlyComposer.tsx';

it.each([
  { keys: ['Enter'], sent: ['Go on'], left: [] },
  { keys: [], sent: [], left: ['s1'] },
])('leaves a chat whose page hasn’t come after $keys: sent is $sent', async (does) => {
  const { app } = startFakeSessionApp();
  const typed = typedOf(app.platform.storage);
  await typed.ready;
  const { unmount } = render(
    <AppServicesProvider value={app}>
      <EarlyComposer sessionId="s1" />
    </AppServicesProvider>,
  );
  const field = screen.getByRole('textbox');
  fireEvent.change(field, { target: { value: 'Go on' } });
  for (const key of does.keys) fireEvent.keyDown(field, { key });
  await act(async () => unmount());
  expect(app.outbox.list('s1').map(({ text }) => text)).toEqual(does.sent);
  expect(typed.keys()).toEqual(does.left);
});
