import { render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { useStillOrder } from './useStillOrder.ts';

function List({ ids }: { ids: readonly string[] }) {
  const list = useRef<HTMLUListElement>(null);
  return (
    <ul ref={list}>
      {useStillOrder(ids, String, list).map((id) => (
        <li key={id}>
          <button>{id}</button>
        </li>
      ))}
    </ul>
  );
}

const shown = () => screen.getAllByRole('button').map(({ textContent }) => textContent);

it('changes the order of a list as soon as the pointer and the focus are elsewhere', async () => {
  const { rerender } = render(<List ids={['Tea', 'Ink', 'Pen']} />);
  rerender(<List ids={['Ink', 'Tea', 'Pen']} />);
  expect(shown()).toEqual(['Ink', 'Tea', 'Pen']);

  await userEvent.hover(screen.getByText('Tea'));
  rerender(<List ids={['New', 'Pen', 'Tea']} />);
  expect(shown()).toEqual(['New', 'Tea', 'Pen']);
  await userEvent.click(screen.getByText('Tea'));
  await userEvent.unhover(screen.getByText('Tea'));
  expect(shown()).toEqual(['New', 'Tea', 'Pen']);
  screen.getByText('Tea').blur();
  await expect.poll(shown).toEqual(['New', 'Pen', 'Tea']);
});
