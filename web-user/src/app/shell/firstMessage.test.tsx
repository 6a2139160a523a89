import { expect, it, vi } from 'vitest';
import { peekFirstMessage, stashFirstMessage, takeFirstMessage } from './firstMessage.ts';

const message = { text: 'Fix it', sentAt: 1, clientMsgId: 'm1' };

it('hands the message over once, without empty parts', () => {
  const token = stashFirstMessage('s1', { ...message, attachments: [], followUps: [] });
  expect(peekFirstMessage(token, 's1')).toEqual(message);
  expect(takeFirstMessage(token, 's1')).toEqual(message);
  expect(takeFirstMessage(token, 's1')).toBeNull();
});

it('keeps the message when another session asks for it', () => {
  const token = stashFirstMessage('s1', message);
  expect(takeFirstMessage(token, 's2')).toBeNull();
  expect(takeFirstMessage(token, 's1')).toEqual(message);
});

it('works without room in the page’s storage', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const token = stashFirstMessage('s1', message);
  expect(takeFirstMessage(token, 's1')).toEqual(message);
  expect(takeFirstMessage(token, 's1')).toBeNull();
});
