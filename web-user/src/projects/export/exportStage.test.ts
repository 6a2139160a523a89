/*
 * Checks the pure functions behind the export view: which stage follows from a record, how bytes
 * become a percentage, and which failure texts mean missing files. The tables list one case per
 * row, and times are compared with a fixed moment instead of the real clock.
 */
import { describe, expect, it } from 'vitest';
import { exportProgressPercent, exportStage, isMissingFilesError } from './exportStage.ts';

const NOW = Date.parse('2026-01-01T12:00:00Z');
/**
 * `before` is the same moment as NOW, which pins the edge: a time that has just been reached
 * counts as over. `after` is one second later and still holds.
 */
const [before, after] = ['2026-01-01T12:00:00Z', '2026-01-01T12:00:01Z'];
const link = { download_url: 'https://files.example/a.zip', download_expires_at: after };

describe('exportStage', () => {
  it.each([
    { stage: 'packing', why: 'nothing is known yet', record: undefined },
    { stage: 'packing', why: 'the service works', record: { status: 'running' } },
    { stage: 'ready', why: 'the link works', record: { status: 'succeeded', ...link } },
    { stage: 'expired', why: 'there is no link', record: { status: 'succeeded' } },
    {
      ...{ stage: 'expired', why: 'the link is too old' },
      record: { status: 'succeeded', ...link, download_expires_at: before },
    },
    {
      ...{ stage: 'idle', why: 'the archive itself is gone' },
      record: { status: 'succeeded', ...link, archive_expires_at: before },
    },
    { stage: 'error', why: 'a state that nobody knows is a failure', record: { status: 'lost' } },
  ])('is $stage when $why', ({ stage, record }) => {
    // The operation id is set in all rows, so "idle" can come only from the expired archive here.
    expect(exportStage('op', record && { operation_id: 'op', ...record }, NOW)).toBe(stage);
  });
});

// A total of 0 counts as unknown. 1 of 3 bytes is 33.3, rounded to 33, and 150 of 100 is held at
// 100.
it.each([
  { total_bytes: 0, uploaded_bytes: 5, percent: undefined },
  { total_bytes: 100, uploaded_bytes: undefined, percent: undefined },
  { total_bytes: 3, uploaded_bytes: 1, percent: 33 },
  { total_bytes: 100, uploaded_bytes: 150, percent: 100 },
])('shows $uploaded_bytes of $total_bytes bytes as $percent %', ({ percent, ...bytes }) => {
  expect(exportProgressPercent({ operation_id: 'op', status: 'running', ...bytes })).toBe(percent);
});

it('tells missing files from other failures in any letter case', () => {
  const texts = [
    'open /x: ENOENT',
    'No such file or directory',
    '目录不存在',
    'disk full',
    undefined,
  ];
  // Undefined is in the list because a record may come without a reason.
  expect(texts.map((text) => isMissingFilesError(text))).toEqual([true, true, true, false, false]);
});
