/*
 * Shows subagents as rows in a chat, as detail panels and as avatars on several backgrounds.
 * `sampleViews` builds the sample views from `GROUPS`, and `Subagents` writes them to the store
 * under session `s1`. The rows and panels then receive only ids and look their data up in that
 * store, so the session id and the `name index` form of the ids must agree throughout. Step and
 * run times count from one moment, fixed when the module loads.
 */
import type { SubagentView } from '@qd/core/domain/subagents/subagents.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { setSessionSubagents } from '@qd/core/stores/subagents.ts';
import { fakeSubagents } from '@qd/core/testing/fixtures.ts';
import type { Language } from '@qd/core/text.ts';
import { useMemo, useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useLang } from '#kit/text/useT.ts';
import { SubagentAvatar, SubagentSpinner } from '#session/subagents/SubagentAvatar.tsx';
import { SubagentDetail } from '#session/subagents/SubagentDetail.tsx';
import { SubagentGroupRow } from '#session/subagents/SubagentGroupRow.tsx';
import { SUBAGENT_PALETTE } from '#session/subagents/subagentPalette.ts';
import { useSubagentView } from '#session/subagents/useSubagentViews.ts';

type Status = SubagentView['status'];

/** The subagents of each row; orders go on from row to row. */
const GROUPS: Record<string, Status[]> = {
  working: ['done', 'run', 'run'],
  waiting: ['queued'],
  done: ['done', 'done'],
  ended: ['done', 'failed', 'stopped'],
  many: Array.from({ length: 24 }, (_, index) => (index % 3 === 0 ? 'done' : 'run')),
};

const TASKS = {
  zh: ['检查下单接口', '补上库存测试', '更新价格说明'],
  en: ['Review the order API', 'Write the stock tests', 'Update the price guide'],
} as const satisfies Record<Language, string[]>;

/**
 * Puts the start 72 seconds before the module loads. Finished samples end at `START_MS + 72_000`,
 * which is the load time itself, so they show a run of 72 seconds.
 */
const START_MS = Date.now() - 72_000;

/**
 * The third value is the second, counted from `START_MS`, at which the step ended. Without it the
 * step is still running and has no end time. `warn` becomes a failed step: it ends at 52 seconds
 * with the status `failed`, while `edit` ends at 38 with `done`.
 */
const STEPS = (
  [
    ['search', 'Searched src/stock/**', 4],
    ['read', 'Read src/stock/client.ts', 7],
    ['edit', 'Edited src/orders/reserve.ts', 38],
    ['warn', 'npm test -- reserve', 52],
    ['run', 'Running npm test -- reserve', undefined],
  ] as const
).map(([kind, text, seconds], index): SubagentView['steps'][number] => ({
  key: `${index}`,
  kind,
  text: { zh: text, en: text },
  status: seconds === undefined ? 'run' : kind === 'warn' ? 'failed' : 'done',
  endedAt: seconds && START_MS + seconds * 1000,
}));

const GROUNDS = ['--tvc-window', '--tvc-surface', '--tvc-sidebar', '--tvc-fill-hover'];

/** The colours and signs of subagents, and their rows in a chat. */
export default function Subagents() {
  const language = useLang();
  // One set of stores lasts for the life of the component; a change of language rewrites the
  // subagents in it.
  const [stores] = useState(createStores);
  // The store is filled while this component renders, before its children do, so `Detail` can find
  // its view on the first render. Moving the write into an effect would leave the panels empty at
  // first.
  const groups = useMemo(() => {
    const views = sampleViews(language);
    setSessionSubagents(stores.subagents, 's1', fakeSubagents(...views));
    // Takes the group name back out of the id, so `working 1` falls under `working`. A key of
    // `GROUPS` with a space in it would be cut short here.
    return Object.groupBy(views, ({ id }) => id.split(' ')[0]!);
  }, [stores, language]);

  return (
    <AppServicesProvider value={{ stores } as AppServices}>
      <div className="gal-group" style={{ paddingLeft: 'var(--w-gutter)' }}>
        <h2>In a chat</h2>
        {Object.entries(groups).map(([name, views = []]) => (
          <Row key={name} views={views} canOpen={name !== 'done'} />
        ))}
      </div>
      <div className="gal-group">
        <h2>In the right panel</h2>
        <div className="gal-line" style={{ alignItems: 'stretch' }}>
          {['working 1', 'waiting 0', 'done 0', 'ended 1', 'ended 2'].map((id) => (
            <Detail key={id} id={id} />
          ))}
        </div>
      </div>
      <div className="gal-group">
        <h2>Signs</h2>
        {GROUNDS.map((ground) => (
          <div key={ground} style={{ padding: 'var(--sp-8)', background: `var(${ground})` }}>
            {[13, 14, 18, 34].map((size) => (
              <span key={size} className="gal-line">
                {[...SUBAGENT_PALETTE, 'main' as const].map((pal) => (
                  <SubagentAvatar key={pal} pal={pal} size={size} />
                ))}
              </span>
            ))}
          </div>
        ))}
        <div className="gal-line">
          {SUBAGENT_PALETTE.map((pal) => (
            <span key={pal} className="gal-line">
              <SubagentAvatar pal={pal} run />
              <SubagentSpinner color={`var(--tvc-ag-${pal})`} />
            </span>
          ))}
        </div>
      </div>
    </AppServicesProvider>
  );
}

/**
 * The group `done` gets no `open` function, which shows the row as it is when subagents can't be
 * opened.
 */
function Row({ views, canOpen }: { views: readonly SubagentView[]; canOpen: boolean }) {
  const ids = useMemo(() => views.map(({ id }) => id), [views]);
  const open = canOpen ? () => undefined : undefined;
  return <SubagentGroupRow env={{ sessionId: 's1', open }} ids={ids} />;
}

function Detail({ id }: { id: string }) {
  // An id that isn't in the store leaves an empty box, so the ids listed above have to follow
  // `GROUPS`: `ended 1` is the failed one and `ended 2` the stopped one.
  const view = useSubagentView('s1', id);
  const nothing = () => undefined;
  return (
    <div style={{ display: 'flex', width: 460, background: 'var(--tvc-surface)' }}>
      {view && (
        <SubagentDetail view={view} onLocate={nothing} onStop={nothing} onOpenFile={nothing} />
      )}
    </div>
  );
}

function sampleViews(language: Language): SubagentView[] {
  // Flattens the groups in their written order, numbering ids afresh in each group. The `index` in
  // the second pass runs over all groups: `waiting 0` is the fourth entry, so its order is 4 and
  // its task is number 3 % 3 = 0, the first.
  const statuses = Object.entries(GROUPS).flatMap(([name, group]) =>
    group.map((status, index) => ({ id: `${name} ${index}`, status })),
  );
  return statuses.map(({ id, status }, index) => ({
    id,
    status,
    order: index + 1,
    task: TASKS[language][index % 3]!,
    brief:
      'When an order is placed, take each tea’s grams from the stock service. Use the existing stock client and add tests.',
    model: 'Opus 5.5',
    effort: 'high',
    background: false,
    steps: status === 'queued' ? [] : STEPS.slice(0, status === 'run' ? undefined : -1),
    files: [
      { path: 'src/orders/reserve.ts', add: 41, del: 3 },
      { path: 'src/orders/reserve.test.ts', add: 17 },
    ],
    startedAt: status === 'queued' ? undefined : START_MS,
    endedAt: status === 'run' || status === 'queued' ? undefined : START_MS + 72_000,
  }));
}
