import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { RequestWords, WholeRequest } from './RequestWords.tsx';

const request = (name: string) => (
  <article key={name} className="apv" aria-label={name}>
    <WholeRequest title={name}>
      <RequestWords>Allow {name}?</RequestWords>
    </WholeRequest>
  </article>
);
const panes = (...requests: string[][]) =>
  requests.map((names, pane) => (
    <div key={pane} data-session-pane={pane}>
      {names.map(request)}
    </div>
  ));
const held = () =>
  screen.getAllByRole('article').flatMap((card) => (card.ariaDisabled ? [card.ariaLabel] : []));

it('takes no press in its first moment, nor do the others of its chat, which move', async () => {
  const { rerender } = render(panes(['a'], ['b']));
  expect(held()).toEqual(['a', 'b']);
  await expect.poll(held).toEqual([]);
  rerender(panes(['a', 'new'], ['b']));
  expect(held()).toEqual(['a', 'new']);
  await expect.poll(held).toEqual([]);
  rerender(panes(['new'], ['b']));
  expect(held()).toEqual(['new']);
});
