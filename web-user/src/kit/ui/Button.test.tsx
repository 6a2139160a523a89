import { fireEvent, render, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { Button, buttonClass, disabledClickProps } from './Button.tsx';
import { IconButton } from './IconButton.tsx';

describe('buttonClass', () => {
  it.each([
    { look: {}, name: 'qd-btn qd-btn--secondary' },
    { look: { variant: 'plain', size: 'sm' }, name: 'qd-btn qd-btn--sm' },
    { look: { size: 'lg', className: 'x' }, name: 'qd-btn qd-btn--secondary qd-btn--md x' },
    { look: { variant: 'bare', size: 'sm', className: 'x' }, name: 'x' },
  ] as const)('gives "$name"', ({ look, name }) => {
    expect(buttonClass(look)).toBe(name);
  });
});

it('can’t be pressed while it is busy, and shows that unless it is bare', () => {
  const { rerender } = render(<Button busy>Save</Button>);
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Save', busy: true });
  expect(button.disabled).toBe(true);
  expect(button.querySelector<HTMLElement>('.qd-spinner')?.style.width).toBe('12px');

  rerender(
    <Button busy variant="bare">
      Save
    </Button>,
  );
  expect(button.disabled).toBe(true);
  expect(button.querySelector('.qd-spinner')).toBeNull();
});

it('has the focus again after its work, unless the user has gone on', async () => {
  const page = (busy: boolean) => (
    <>
      <Button busy={busy}>Save</Button>
      <input aria-label="Name" />
    </>
  );
  const { rerender } = render(page(false));
  const [button, field] = [screen.getByRole('button'), screen.getByLabelText('Name')];

  button.focus();
  rerender(page(true));
  await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
  rerender(page(false));
  expect(document.activeElement).toBe(button);

  rerender(page(true));
  field.focus();
  rerender(page(false));
  expect(document.activeElement).toBe(field);
});

it('leaves the focus beside it when it goes with its work', async () => {
  const page = (more: boolean, busy = false) => (
    <div>
      <a href="#first">First</a>
      <a href="#last">Last</a>
      {more && <Button busy={busy}>More</Button>}
    </div>
  );
  const { rerender } = render(page(true));
  screen.getByRole('button').focus();
  fireEvent.click(screen.getByRole('button'));
  rerender(page(true, true));
  rerender(page(false));
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Last'));
});

it('leaves the focus to the next row when it goes with its own, and to the list if nobody pressed it', async () => {
  const page = (...names: string[]) => (
    <ul>
      {names.map((name) => (
        <li key={name}>
          <Button>{name}</Button>
          <Button>{`Delete ${name}`}</Button>
        </li>
      ))}
    </ul>
  );
  const { rerender } = render(page('a', 'b', 'c'));
  const deleteB = screen.getByRole('button', { name: 'Delete b' });
  deleteB.focus();
  fireEvent.click(deleteB);
  rerender(page('a', 'c'));
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('c'));
  rerender(page('a'));
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('UL'));
});

it('keeps a button focusable while it does nothing', () => {
  const action = vi.fn();
  const { rerender } = render(<button {...disabledClickProps(true, action)}>Send</button>);
  const button = screen.getByRole<HTMLButtonElement>('button');
  expect(fireEvent.click(button)).toBe(false);
  expect([button.disabled, button.ariaDisabled, action.mock.calls.length]).toEqual([
    false,
    'true',
    0,
  ]);

  rerender(<button {...disabledClickProps(false, action)}>Send</button>);
  fireEvent.click(button);
  expect(action).toHaveBeenCalledOnce();
});

it('names an icon in its tooltip, unless it has none', () => {
  const { rerender } = render(
    <IconButton label="Pin" icon="pin" tip="right" tipSub="⌘D" pressed />,
  );
  const button = screen.getByRole('button', { name: 'Pin', pressed: true });
  expect(button.className).toBe('qd-ib tip-r');
  expect(Object.entries(button.dataset)).toEqual([
    ['tip', 'Pin'],
    ['tipSub', '⌘D'],
  ]);

  rerender(<IconButton label="Pin" icon="pin" tip={false} tipSub="⌘D" />);
  expect(Object.entries(button.dataset)).toEqual([]);
});

it('complains about an icon that nobody can name', () => {
  const complain = vi.spyOn(console, 'error').mockReturnValue();
  render(<IconButton label=" " icon="pin" />);
  expect(complain).toHaveBeenCalledWith('IconButton 需要非空的 label（可访问名称）');
  expect(screen.getByRole('button')).toBeTruthy();
});
