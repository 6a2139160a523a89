import { expect, it } from 'vitest';
import { parseMailDetail } from './mailDetail.ts';

it.each([
  {
    what: 'headers in any order and either language, and a text that may look like one',
    detail: '主题：Hi\nTO : Ann \n\nCc:Bo\nBody: Hello\n\nTo: nobody',
    expected: {
      rows: [
        { name: 'to', value: 'Ann' },
        { name: 'cc', value: 'Bo' },
        { name: 'subject', value: 'Hi' },
      ],
      body: 'Hello\n\nTo: nobody',
      to: 'Ann',
    },
  },
  {
    what: 'unknown headers as text',
    detail: 'Recipient: Ann\nNote: x\nconstructor: y',
    expected: { rows: [], body: 'Recipient: Ann\nNote: x\nconstructor: y', to: undefined },
  },
  { what: 'nothing', detail: undefined, expected: { rows: [], body: '', to: undefined } },
])('reads $what', ({ detail, expected }) => {
  expect(parseMailDetail(detail)).toEqual(expected);
});
