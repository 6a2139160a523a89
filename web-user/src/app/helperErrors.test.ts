/*
 * Pins how a failure is taken apart and which of the possible texts the user gets from it.
 * `toMatchObject` compares just the fields a row names, so the rows leave out what they don't care
 * about.
 */
import { expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { helperErrorText, parseHelperError } from './helperErrors.ts';

it.each([
  { error: new Error('BUSY: text'), parsed: { code: 'BUSY', raw: 'BUSY: text', text: 'text' } },
  { error: 'TIMEOUT', parsed: { code: 'TIMEOUT', raw: 'TIMEOUT', text: '' } },
  { error: new Error('Io: OK: text'), parsed: { raw: 'Io: OK: text', text: 'Io: OK: text' } },
  {
    error: new Error('NOT_2_READY: text [reason=session_busy] '),
    parsed: { code: 'NOT_2_READY', reason: 'session_busy', text: 'text' },
  },
  {
    error: { message: 'A [reason=old]', code: 'MINE', body: { details: { reason: 'new' } } },
    parsed: { code: 'MINE', reason: 'new' },
  },
  { error: null, parsed: { raw: 'null' } },
])('reads code and reason of $error', ({ error, parsed }) => {
  expect(parseHelperError(error)).toMatchObject(parsed);
});

it('tells what the reason says, else the code, else the caller’s own text', () => {
  initI18n({ initial: 'en' });
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const textOf = (message: string) =>
    helperErrorText(new Error(message), {
      scope: 'local_exec.start',
      generic: { zh: '没有启动', en: 'Not started' },
    });

  expect(textOf('HELPER_NOT_READY: x [reason=session_busy]')).toMatch(/^The task is still running/);
  // Plain objects inherit a `constructor`, which must not pass for an entry of the table. The
  // reason finds nothing here, so the code decides.
  expect(textOf('HELPER_NOT_READY: x [reason=constructor]')).toMatch(/^The local service isn’t/);
  // Lower case is no code, so the whole message stays text and the caller's own sentence is shown.
  expect(textOf('constructor: x')).toBe('Not started');
  expect(warn).toHaveBeenLastCalledWith('[helper] local_exec.start 失败', 'constructor: x');
});
