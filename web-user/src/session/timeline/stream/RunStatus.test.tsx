import type { RunHeadRow } from '@qd/core/timeline/rows.ts';
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { RunStatus } from './RunStatus.tsx';

const head = (fields: Partial<RunHeadRow> = {}) =>
  ({
    kind: 'runHead',
    runId: 'r1',
    approvals: [],
    process: [],
    ...fields,
  }) as unknown as RunHeadRow;
const done = head({ end: 'done' });
const asks = head({ approvals: [{ resolved: false }] });

it('tells by ear how the run stands, but nothing of runs that had ended before', () => {
  initI18n({ initial: 'en' });
  const isLive = ({ end }: RunHeadRow) => !end;
  const { rerender } = render(<RunStatus head={undefined} isLive={isLive} />);
  const said = [done, head(), asks, head(), done, head({ end: 'fail' }), head()].map((now) => {
    rerender(<RunStatus head={now} isLive={isLive} />);
    return screen.getByRole('status').textContent;
  });
  expect(said).toEqual(['', 'Working', 'Waiting for you', 'Working', 'Done', '', 'Working']);
});
