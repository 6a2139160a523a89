import { expect, it } from 'vitest';
import { compactionNote, modelSwitchNoticeParts, withManagedSource } from './modelSwitch.ts';

it('a notice names the model and its source, or only the source when the model stayed', () => {
  const change = { to: 'm2', source: 'BYOK', byokRef: 'k1' };
  expect(modelSwitchNoticeParts(change)).toMatchObject({ name: 'm2', post: ' · BYOK' });
  expect(modelSwitchNoticeParts({ to: 'm2' })).toMatchObject({ name: 'm2', post: '' });
  expect(modelSwitchNoticeParts({ ...change, sourceOnly: true })).toMatchObject({
    name: 'BYOK',
    post: '',
  });
});

it('a key that the plan manages is shown as the plan', () => {
  const change = { to: 'm2', source: 'BYOK', sourceMsg: { zh: 'a', en: 'b' }, byokRef: 'k1' };
  expect(withManagedSource(change, ['k1'])).toEqual({ to: 'm2', source: 'Plus', byokRef: 'k1' });
  expect(withManagedSource(change, ['k2'])).toBe(change);
});

it.each([
  [{ compactResult: 'context_too_large' }, /^This chat is too long/],
  [{ compacted: false }, /^Context not compacted$/],
  [{ compacted: false, compactResult: 'skipped' }, /^$/],
  [{ compacted: true }, /^$/],
  [{}, /^$/],
])('the chat’s earlier text after %o: %s', (result, note) => {
  expect(compactionNote({ to: 'm1', ...result }).en).toMatch(note);
});
