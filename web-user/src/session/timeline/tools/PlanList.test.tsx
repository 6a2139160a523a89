/*
 * Checks what each plan item says and whether it opens, and then how the count of done items rolls
 * when the plan changes. The four items cover completed, running, failed and no status at all.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { PlanOwnerContext } from '../rows/rowContexts.ts';
import { PlanList } from './PlanList.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

const items = [
  { title: 'Export', status: 'completed' },
  { title: 'Convert', active_title: 'Converting', status: 'in_progress' },
  { title: 'Compare', status: 'failed', detail: '3 rows differ' },
  { title: 'Switch' },
] as const;
const owners = { owner: (title: string, isActive: boolean) => (isActive ? `by ${title}` : '') };

it('shows how far each item is, and the detail of one that has any', () => {
  render(
    <PlanOwnerContext value={owners}>
      <PlanList items={items} />
    </PlanOwnerContext>,
  );
  const buttons = screen.getAllByRole<HTMLButtonElement>('button');
  // Items 1 and 3 have an icon, which adds no text, so only 2 and 4 begin with their number. The
  // owner gets "Convert", not the active title.
  expect(buttons.map(({ textContent }) => textContent)).toEqual([
    'ExportDone',
    '2Convertingby ConvertRunning',
    'CompareFailed',
    '4SwitchPending',
  ]);
  expect(buttons.map(({ disabled }) => disabled)).toEqual([true, true, false, true]);

  const detail = screen.getByText('3 rows differ');
  // A closed detail stays in the page but is inert, so its presence alone proves nothing.
  expect(detail.closest('[inert]')).not.toBeNull();
  fireEvent.click(buttons[2]!);
  expect(detail.closest('[inert]')).toBeNull();
});

it('rolls the digits that change, up when more is done and down when less is', () => {
  const { container, rerender } = render(<PlanList items={items} />);
  const rolling = () =>
    [...container.querySelectorAll('.qd-roll')].map(
      ({ className, textContent }) => `${className} ${textContent}`,
    );
  const withDone = (count: number) =>
    items.map((item, index) => ({
      ...item,
      status: index < count ? ('completed' as const) : undefined,
    }));
  // One of four items is done at first, and a first render doesn't roll.
  expect(rolling()).toEqual([]);

  rerender(<PlanList items={withDone(2)} />);
  // From "1 / 4" to "2 / 4" only the first character differs. "12" is the old digit followed by
  // the new one, not a number.
  expect(rolling()).toEqual(['qd-roll up 12']);
  rerender(<PlanList items={withDone(0)} />);
  expect(rolling()).toEqual(['qd-roll down 20']);
  // The event bubbles to the outer span, which then forgets the old text.
  fireEvent.animationEnd(container.querySelector('.qd-roll')!);
  expect(rolling()).toEqual([]);
  expect(screen.getByText('0 / 4')).toBeTruthy();
});
