/*
 * Turns scripted events into timeline rows and draws them with the session's own renderers, under
 * a heading for each group. noteEvents supplies the events for the current language; rowsOf runs
 * each list through a TimelineDeriver and keeps the kinds that have a renderer. The rows in ENDS
 * skip that path and are written by hand. Callbacks and names that rows ask for come from the
 * fixed values in NOTES and PLUS, so nothing here reaches a server.
 */
import { NetworkError } from '@qd/core/api/errors.ts';
import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import { createStores } from '@qd/core/stores/index.ts';
import type { StatusRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo, useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useLang } from '#kit/text/useT.ts';
import { noteRenderers } from '#session/timeline/notes/index.ts';
import {
  NotesContext,
  PlusContext,
  type NotesContextValue,
} from '#session/timeline/rows/rowContexts.ts';
import { RowView } from '#session/timeline/rows/RowView.tsx';
import { userRenderers } from '#session/timeline/user/index.ts';
import { noteEvents } from './noteEvents.ts';

/**
 * The user renderers are spread last and win if both sets hold the same kind. KINDS is taken from
 * the merged object, so a renderer added to either set also lets its rows through the filter in
 * rowsOf.
 */
const RENDERERS = { ...noteRenderers, ...userRenderers };
const KINDS = Object.keys(RENDERERS);
const MODELS: Readonly<Record<string, string>> = { 'gpt-6.1': 'GPT-6.1', 'opus-5.5': 'Opus 5.5' };
const wait = () => new Promise((resolve) => setTimeout(resolve, 1500));

const NOTES: NotesContextValue = {
  resend: () => {},
  resume: () => {},
  // Waits 1.5 seconds so that the busy state can be seen, then rejects for the task 'other' and
  // resolves for the rest.
  async renewTimer(taskId) {
    await wait();
    if (taskId === 'other') throw new NetworkError();
  },
  // An id without an entry in MODELS is shown as it is.
  modelName: (id) => MODELS[id] ?? id,
  subscriptionName: () => 'Work account',
  managedByokIds: ['plan-key'],
  projectName: (id) => (id === 'web' ? 'harbor-web' : undefined),
  forkParentTitle: 'Retry uploads',
};
const PLUS = { upgrade: () => {} };

const WAKING: StatusRow = {
  key: 'w',
  kind: 'status',
  turnId: '1',
  variant: 'env',
  text: 'harbor-web',
};
/**
 * The second row copies WAKING but needs its own key, because keys must differ among the rows of
 * one group.
 */
const ENDS: readonly TimelineRow[] = [
  WAKING,
  { ...WAKING, key: 'awake', done: true },
  { key: 'fork', kind: 'divider', turnId: '1', text: '' },
];

/** What stands around the agent's work: notes, errors, and the plan that a task needs. */
export default function Notes() {
  const lang = useLang();
  // The object holds stores alone and the cast hides that, so a row that reads another service
  // gets undefined. The initializer runs once, which keeps the stores through a change of
  // language.
  const [app] = useState(() => ({ stores: createStores() }) as AppServices);
  const groups = useMemo(
    () => ({
      ...Object.fromEntries(
        Object.entries(noteEvents(lang)).map(([name, events]) => [name, rowsOf(events)]),
      ),
      'begin and fork': ENDS,
    }),
    [lang],
  );

  // Each group has its own NotesContext because retryKey is the key of that group's last row, or
  // undefined for a group without rows.
  return (
    <AppServicesProvider value={app}>
      <PlusContext value={PLUS}>
        {Object.entries(groups).map(([name, rows]) => (
          <NotesContext key={name} value={{ ...NOTES, retryKey: rows.at(-1)?.key }}>
            <div className="gal-group" style={{ paddingLeft: 'var(--w-gutter)' }}>
              <h2>{name}</h2>
              {rows.map((row) => (
                <div key={row.key} style={{ display: 'flow-root' }}>
                  <RowView row={row} renderers={RENDERERS} />
                </div>
              ))}
            </div>
          </NotesContext>
        ))}
      </PlusContext>
    </AppServicesProvider>
  );
}

/**
 * Each call makes a new deriver, so events of one group can't affect the rows of another.
 */
function rowsOf(events: ReturnType<typeof noteEvents>[string]): readonly TimelineRow[] {
  const deriver = new TimelineDeriver();
  const created_at = new Date().toISOString();
  // The added fields come after the spread and replace those of the event. Three events get seq 1,
  // 2 and 3, with one session and one time for all.
  deriver.append(
    events.map((event, index) => ({ ...event, session_id: 's', seq: index + 1, created_at })),
  );
  return deriver.rows().filter(({ kind }) => KINDS.includes(kind));
}
