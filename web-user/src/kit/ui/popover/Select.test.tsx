import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Dialog } from '../dialog/Dialog.tsx';
import '../theme/base.css';
import { Select } from './Select.tsx';

const options = [
  { value: '0', label: 'Never' },
  { value: '1', label: 'Daily', disabled: true },
  { value: '7', label: 'Weekly' },
  { value: '30', label: 'Monthly' },
];

function Days({ onChange }: { onChange?: (value: string) => void }) {
  const [days, setDays] = useState('7');
  return (
    <Select
      aria-label="Sync"
      value={days}
      options={options}
      onChange={(value) => {
        setDays(value);
        onChange?.(value);
      }}
    />
  );
}

const trigger = () => screen.getByRole('button');
const focused = () => document.activeElement?.textContent;

it('is worked by keyboard alone', async () => {
  const onChange = vi.fn();
  render(<Days onChange={onChange} />);
  trigger().focus();
  const visited: unknown[] = [];
  for (const key of ['ArrowDown', 'ArrowUp', 'ArrowUp', 'End', 'ArrowDown']) {
    await userEvent.keyboard(`{${key}}`);
    visited.push(focused());
  }
  expect(visited).toEqual(['Weekly', 'Never', 'Never', 'Monthly', 'Monthly']);

  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(trigger());
  expect(trigger().ariaLabel).toBe('Sync: Monthly');
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()).toBe('Monthly');
  await userEvent.keyboard('{Enter}');
  expect(onChange.mock.calls).toEqual([['30']]);
});

it('closes by Escape and Tab without leaving its place in the dialog', async () => {
  const onClose = vi.fn();
  render(
    <Dialog title="Sync" onClose={onClose}>
      <Days />
    </Dialog>,
  );
  for (const key of ['{Escape}', '{Tab}']) {
    await userEvent.click(trigger());
    expect(focused()).toBe('Weekly');
    await userEvent.keyboard(key);
    expect([trigger().ariaExpanded, document.activeElement]).toEqual(['false', trigger()]);
  }
  expect(onClose).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(document.querySelector('[role=listbox]')).toBeNull());
});
