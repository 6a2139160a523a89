/*
 * Shows workspaces that load or fail, and plan guide cards below them, without a server behind it.
 * For the first group, hand-made call functions go into WorkspaceProvider, which gets null as its
 * children, so whatever appears in a window is the provider's own. The cards are built once, when
 * the module loads, by sending made-up errors and session states through the plan guide functions.
 * One router surrounds both.
 */
import type { ApiClient } from '@qd/core/api/client.ts';
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { createStores } from '@qd/core/stores/index.ts';
import type { TextPair } from '@qd/core/text.ts';
import { MemoryRouter } from 'react-router';
import '#start/gate.css';
import {
  PlanGuideCard,
  planGuideForError,
  planGuideForSession,
} from '#account/plan-guide/index.ts';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { WorkspaceProvider } from '#app/workspace/index.ts';

/**
 * The keys refusals and sessions must match those of the object that is drawn below. The lookup
 * there casts its name, so the compiler won't notice a key that was renamed on one side only.
 */
const texts = {
  gates: { zh: '工作空间加载与失败', en: 'A workspace that loads, and one that fails' },
  refusals: { zh: '套餐不允许的操作', en: 'Calls that the plan doesn’t allow' },
  sessions: { zh: '停住的任务', en: 'Tasks that stand still' },
} satisfies Record<string, TextPair>;

/** Answers everything but the operations that are down, or never answers. */
const answerAllBut = (...down: string[]) =>
  (async (operation: string) => {
    // Thrown inside an async function, so the caller gets a rejected promise.
    if (down.includes(operation)) throw new NetworkError();
    // One answer serves every operation that is up; the cast hides that it fits few of their
    // types.
    return { user_id: 'u1', workspace_id: 'w1' };
  }) as ApiClient['call'];
/**
 * The promise never settles, which keeps its window in the loading state.
 */
const neverAnswer = (() => new Promise(() => undefined)) as ApiClient['call'];

/**
 * Holds stores and nothing else, despite the cast: reading another service from it gives
 * undefined. All the windows share it.
 */
const app = { stores: createStores() } as AppServices;

const GATES = {
  loading: neverAnswer,
  account: answerAllBut('account.GetMe'),
  env: answerAllBut('lifecycle.GetEnvironment'),
};

/**
 * Each reason takes the way of a refused request: expired becomes a 402 with that reason in its
 * details, then a guide. A reason without a guide leaves a gap in the list, which the drawing
 * skips.
 */
const REFUSALS = ['expired', 'retained', 'region_mismatch', 'quota_exhausted'].map((reason) =>
  planGuideForError(toApiError(402, { code: 'ENTITLEMENT_REQUIRED', details: { reason } })),
);
const STOPPED = [
  planGuideForSession({ state: 'suspended', suspend_reason: 'expired_stop' }, null, true),
  planGuideForSession({ state: 'paused', pause_reason: 'quota_exhausted' }, null, true),
];

export default function Workspace() {
  const t = useT();
  // The router keeps its location in memory, so following a link in a card leaves the page's
  // address alone.
  return (
    <MemoryRouter>
      <div className="gal-group">
        <h2>{t(texts.gates)}</h2>
        <div className="gal-stack">
          {Object.entries(GATES).map(([name, call]) => (
            <div key={name} className="gal-window">
              <AppServicesProvider value={app}>
                <WorkspaceProvider call={call}>{null}</WorkspaceProvider>
              </AppServicesProvider>
            </div>
          ))}
        </div>
      </div>
      {Object.entries({ refusals: REFUSALS, sessions: STOPPED }).map(([name, guides]) => (
        <div key={name} className="gal-group">
          <h2>{t(texts[name as keyof typeof texts])}</h2>
          <div className="gal-stack">
            {guides.map((guide, index) => guide && <PlanGuideCard key={index} guide={guide} />)}
          </div>
        </div>
      ))}
    </MemoryRouter>
  );
}
