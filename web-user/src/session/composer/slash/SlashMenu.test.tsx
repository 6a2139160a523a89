import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { SlashMenu } from './SlashMenu.tsx';

it('has only those of many commands in the page that are in view, and the current one', async () => {
  const commands = Array.from({ length: 2000 }, (_, index): SlashCommand => ({
    ...{ name: `skill-${index}`, kind: 'skill', source: 'cloud', description: '' },
  }));
  const menu = (current: SlashCommand) => (
    <SlashMenu
      id="menu"
      loaded={{ state: 'loaded', commands }}
      groups={[{ source: 'cloud', label: { zh: '云端', en: 'Cloud' }, commands }]}
      current={current}
      onPoint={() => {}}
      onChoose={() => {}}
    />
  );
  const { rerender, unmount } = render(menu(commands[0]!));
  expect((await screen.findAllByRole('option')).length).toBeLessThan(40);
  rerender(menu(commands[1999]!));
  const last = await screen.findByRole('option', { name: /skill-1999/, selected: true });
  expect(last.getAttribute('aria-posinset')).toBe('2000');

  // By now its code is there at once.
  unmount();
  render(menu(commands[0]!));
  expect(screen.getAllByRole('option')).not.toHaveLength(0);
});
