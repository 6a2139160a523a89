/*
 * Renders sample timeline rows in named groups, using the session's own row view and tool
 * renderers. The rows come from `stepRows` in the current language, while contexts around them
 * supply the live run, the plan owners and a reduced app. That app has real stores filled with the
 * spawned sessions, but each API call fails.
 */
import { NetworkError } from '@qd/core/api/errors.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import { createStores } from '@qd/core/stores/index.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo, useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useLang } from '#kit/text/useT.ts';
import {
  LiveRunContext,
  PlanOwnerContext,
  type LiveRun,
} from '#session/timeline/rows/rowContexts.ts';
import { toolRenderers } from '#session/timeline/tools/index.ts';
import { RowView } from '#session/timeline/rows/RowView.tsx';
import { timelineTexts } from '#session/timeline/timelineTexts.ts';
import { LAST_RUN_DIFFS, spawnedSessions, stepRows } from './stepRows.ts';

/**
 * Every row counts as live here, whatever `isLive` is asked about. The keys `look` and `edit` and
 * the plan `p1` have to match rows from `stepRows` to have an effect.
 */
const LIVE_RUN: LiveRun = {
  isLive: () => true,
  livePlans: ['p1'],
  label: timelineTexts.thinking,
  lastRunDiffs: { keys: ['look', 'edit'], diffs: LAST_RUN_DIFFS },
};
/**
 * Only a plan item in progress gets an owner; the title plays no part.
 */
const OWNERS = {
  owner: (_title: string, inProgress: boolean) => (inProgress ? 'Haiku' : undefined),
};

/** What the agent does: its calls, its plan, the sub-sessions that it starts. */
export default function Steps() {
  const lang = useLang();
  // The initialiser is passed uncalled, so later renders keep the same stores and command bus.
  const [app] = useState(createApp);
  const rows = useMemo(() => stepRows(lang), [lang]);
  return (
    <AppServicesProvider value={app}>
      <LiveRunContext value={LIVE_RUN}>
        <PlanOwnerContext value={OWNERS}>
          {Object.entries(rows).map(([name, group]) => (
            <Rows key={name} name={name} rows={group} />
          ))}
        </PlanOwnerContext>
      </LiveRunContext>
    </AppServicesProvider>
  );
}

interface RowsProps {
  name: string;
  rows: readonly TimelineRow[];
}

function Rows({ name, rows }: RowsProps) {
  return (
    <div className="gal-group" style={{ paddingLeft: 'var(--w-gutter)' }}>
      <h2>{name}</h2>
      {rows.map((row) => (
        <RowView key={row.key} row={row} renderers={toolRenderers} />
      ))}
    </div>
  );
}

/** As much of an app as sub-sessions ask for. One session isn't known, and can't be asked for. */
function createApp(): AppServices {
  const stores = createStores();
  stores.sessions.upsertSessions(spawnedSessions);
  // Rejecting with a network error means that a session missing from the store can't be loaded,
  // which leaves its row in the unknown state.
  const call = () => Promise.reject(new NetworkError());
  const realtime: Partial<RealtimeClient> = { onAnySessionState: () => () => undefined };
  const app: Partial<AppServices> = {
    stores,
    bus: createCommandBus(),
    api: { call },
    realtime: realtime as RealtimeClient,
  };
  return app as AppServices;
}
