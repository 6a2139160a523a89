import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Scheme } from '#app/preferences/index.ts';
import {
  SettingsHostProvider,
  type SettingsHost,
  type SettingsPrefs,
} from '#app/settings-bridge/index.ts';
import { initI18n } from '#kit/text/language.ts';
import type { PaletteId } from '#kit/ui/index.ts';
import { AppearancePane } from './AppearancePane.tsx';

function Page() {
  const [family, chooseFamily] = useState<PaletteId>('midnight');
  const [scheme, chooseScheme] = useState<Scheme>('system');
  const prefs = { family, chooseFamily, scheme, chooseScheme } as Partial<SettingsPrefs>;
  return (
    <SettingsHostProvider value={{ prefs } as SettingsHost}>
      <AppearancePane />
    </SettingsHostProvider>
  );
}

const chosen = () =>
  screen
    .getAllByRole('radio', { checked: true })
    .map((radio) => radio.getAttribute('aria-label') ?? radio.textContent);

it('lets the user choose theme and mode by keyboard, each group being one stop', async () => {
  initI18n({ initial: 'en' });
  render(<Page />);
  await userEvent.tab();
  await userEvent.keyboard('{ArrowLeft}');
  expect(chosen()).toEqual(['Iris Slate (Chalk · Smoky Violet)', 'System']);
  expect(screen.getByRole('radio', { name: /^Iris/ })).toHaveFocus();

  await userEvent.keyboard('{ArrowDown}{End}{Home}{ArrowRight}');
  await userEvent.tab();
  await userEvent.keyboard('{Home}');
  expect(chosen()).toEqual(['Warm Sand (Limestone · Ink Green)', 'Light']);
});
