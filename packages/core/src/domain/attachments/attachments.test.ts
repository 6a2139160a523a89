import { expect, it } from 'vitest';
import { attachmentErrorText } from './attachments.ts';

it.each([
  { reason: 'too_many_attachments', text: 'Up to 10 attachments per message' },
  {
    reason: 'capability_not_available',
    details: { capability: 'supports_file_attachments' },
    text: 'Your cloud server needs an upgrade to send files',
  },
  { reason: 'capability_not_available', details: { capability: 'fork' }, text: undefined },
  { reason: 'capability_not_available', text: undefined },
  { reason: 'constructor', text: undefined },
  { reason: undefined, text: undefined },
])('a refusal for $reason with $details reads: $text', ({ reason, details, text }) => {
  expect(attachmentErrorText(reason, details, 'en')).toBe(text);
});
