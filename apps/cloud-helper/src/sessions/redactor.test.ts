import { expect, it } from 'vitest';
import { createRedactor } from './redactor.ts';

it('takes secrets out of values whose names stand beside them', () => {
  const redactor = createRedactor();
  const shown = redactor.redact({
    env: [
      { name: 'DB_PASSWORD', value: 'hunter2' },
      { name: 'PORT', value: '8080' },
    ],
    command: ['deploy', '--token', 'hunter2', 'shop'],
    api_key: ['hunter2'],
  });
  expect(shown).toEqual({
    env: [
      { name: 'DB_PASSWORD', value: '***' },
      { name: 'PORT', value: '8080' },
    ],
    command: ['deploy', '--token', '***', 'shop'],
    api_key: ['***'],
  });
  expect(redactor.hits).toBe(3);
});
