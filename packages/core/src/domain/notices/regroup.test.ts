import { expect, it } from 'vitest';
import { regroupNote, regroupNoticeText } from './regroup.ts';

const names: Record<string, string> = { p1: 'One', p2: 'Two' };

it.each([
  { payload: { kind: 'moved_run', to_group: 'p1', run_project_id: 'p1' }, text: /^Moved to One\./ },
  { payload: { kind: 'moved_run', to_group: 'none' }, text: /^Moved to another project\./ },
  { payload: { kind: 'returned', to_group: 'p2' }, text: /^Moved back to Two\.$/ },
  {
    payload: { kind: 'to_recent', from_group: 'gone', run_project_id: 'p2' },
    text: /^Moved out of the original project into Recents\. Work continues in Two’s/,
  },
  {
    payload: { kind: 'to_recent', from_group: 'p1', run_project_id: 'none' },
    text: /into Recents\.$/,
  },
  { payload: { kind: 'filed', to_group: 'p1', run_project_id: 'p2' }, text: /in Two’s folder/ },
  { payload: { kind: 'filed', to_group: 'p1' }, text: /^Filed under One\..*changed\.$/ },
])('tells of the move $payload', ({ payload, text }) => {
  const note = regroupNote(payload);
  expect(note && regroupNoticeText(note, (projectId) => names[projectId]).en).toMatch(text);
});

it('says nothing of a move that takes back another', () => {
  expect(regroupNote({ kind: 'returned', to_group: 'p1', undo_of_seq: 4 })).toBeUndefined();
});
