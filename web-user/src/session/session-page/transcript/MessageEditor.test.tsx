import { ApiError } from '@qd/core/api/errors.ts';
import { render, renderHook, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { useTypedStore } from '#app/typed/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { StopTurnError } from '../../conversation/turnStopper.ts';
import { MessageEditor, type MessageEditorProps } from './MessageEditor.tsx';

beforeEach(async () => {
  initI18n({ initial: 'en' });
  const typed = renderHook(useTypedStore).result.current;
  await typed.close();
  typed.open();
});

function open(props: Partial<MessageEditorProps> = {}) {
  const calls: string[] = [];
  const handlers = {
    onStopForEdit: vi.fn(async () => void calls.push('stop')),
    onSubmit: vi.fn(async (text: string) => void calls.push(text)),
    onClose: vi.fn(() => void calls.push('close')),
    onLeave: vi.fn(() => void calls.push('leave')),
  };
  const editor = (
    <MessageEditor text="Go" draftKey="s1|m1" interrupts={false} {...handlers} {...props} />
  );
  return { ...handlers, calls, unmount: render(editor).unmount };
}
const box = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Edit message' });

it('stops the turn first, and keeps the text when that fails', async () => {
  const { calls, onStopForEdit } = open({ interrupts: true });
  expect(screen.getByRole('button', { name: 'Rerun' })).toHaveProperty('disabled', true);
  onStopForEdit.mockRejectedValueOnce(new StopTurnError('It goes on'));
  await userEvent.type(box(), ' home{Shift>}{Enter}{/Shift}now{Enter}');
  expect((await screen.findByRole('alert')).textContent).toBe('It goes on');
  expect([box().value, calls]).toEqual(['Go home\nnow', []]);

  await userEvent.click(screen.getByRole('button', { name: 'Rerun' }));
  await waitFor(() => expect(calls).toEqual(['stop', 'Go home\nnow', 'close', 'leave']));
});

it.each([
  { code: 'CONFLICT', text: /^This chat is running here or elsewhere/ },
  { code: 'INVALID_ARGUMENT', text: /^This agent doesn’t support editing/ },
  { code: 'INTERNAL', text: 'Couldn’t edit: Odd' },
] as const)('tells of $code', async ({ code, text }) => {
  open({ onSubmit: () => Promise.reject(new ApiError(code, 'Odd', 400)) });
  await userEvent.type(box(), '!{Enter}');
  await screen.findByText(text);
});

it('brings back what was typed when its page went away, but not what was discarded', async () => {
  const first = open();
  await userEvent.type(box(), ' on');
  first.unmount();
  const second = open();
  expect(box().value).toBe('Go on');
  await userEvent.keyboard('{Tab}{Escape}');
  expect(second.calls).toEqual(['close', 'leave']);
  second.unmount();
  const third = open();
  expect(box().value).toBe('Go on');
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  third.unmount();
  open();
  expect(box().value).toBe('Go');
});
