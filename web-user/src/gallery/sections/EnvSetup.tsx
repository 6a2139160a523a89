/*
 * Draws the review card of a cloud environment, then one transcript for each entry in a table of
 * fixed states. The entries are spread from one usual state, so each names only what differs from
 * it. The setup object handed to the transcripts sits on an app whose service calls resolve to an
 * empty object, and its scheduler never fires, so nothing moves on by a timer of its own.
 */
import type { Project } from '@qd/contracts/project.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { useT } from '#kit/text/useT.ts';
import { createEnvSetup, type EnvSetupState } from '#server/env-setup/envSetup.ts';
import '#server/env-setup/envSetup.css';
import { EnvReviewCard, type EnvReviewForm } from '#server/env-setup/review/index.ts';
import { SetupTranscript } from '#server/env-setup/SetupTranscript.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';

/**
 * Apart from `review`, the keys have to match those of STATES, because the heading of a transcript
 * is looked up by the name of its state.
 */
const texts = {
  review: { zh: '确认', en: 'Review' },
  drafting: { zh: '正在起草', en: 'Drafting' },
  running: { zh: '正在运行', en: 'Running' },
  failed: { zh: '没有通过', en: 'Failed' },
  ready: { zh: '已就绪', en: 'Ready' },
  published: { zh: '已发布，没有套餐', en: 'Published, without a plan' },
} satisfies Record<string, TextPair>;

const project: Project = {
  ...{ project_id: 'shop', name: 'tea-shop' },
  sources: [{ kind: 'upload', path: '~/Projects/tea-shop' }],
};
/**
 * The secret rows cover three cases: saved with a blank value, still needed and blank, and filled
 * in but unsaved with a workspace scope.
 */
const form: EnvReviewForm = {
  setup: '#!/bin/bash\nset -e\nnpm ci\nnpx playwright install chromium\n',
  start: 'npm run dev',
  secrets: [
    { id: '1', key: 'NPM_TOKEN', value: '', saved: true },
    { id: '2', key: 'PAYMENT_SECRET_KEY', value: '', saved: false, needs: true },
    {
      id: '3',
      key: 'SENTRY_DSN',
      value: 'https://example.com/7',
      saved: false,
      scope: 'workspace',
    },
  ],
  vars: [{ id: '4', key: 'SHOP_CURRENCY', value: 'CNY', saved: false }],
};
/**
 * seconds(42) starts 42,000 ms before now and ends now. The constants below call it while the
 * module loads, so their spans don't grow afterwards.
 */
const seconds = (count: number) => ({ startMs: Date.now() - count * 1000, endMs: Date.now() });
/**
 * `definition` spreads `form`, so the scripts, secrets and variables of the two agree.
 */
const usual: EnvSetupState = {
  ...{ isReviewOpen: false, isPutOff: false, isFinishing: false, followUps: [] },
  ...{ openedMs: Date.now(), run: seconds(42), form },
  definition: { env_definition_id: 'e1', project_id: 'shop', runtime: 'Node 24', ...form },
  report: { included_files: 1234, excluded: [{ rule: 'node_modules' }, { rule: 'private_key' }] },
  usage: {
    ...{ model: 'claude-opus-5-5', input_tokens: 80_000, output_tokens: 6_000 },
    estimated_cost_usd: 0.42,
  },
};
const summary = { setupChanged: true, secrets: ['NPM_TOKEN', 'PAYMENT_SECRET_KEY'], vars: 1 };
/**
 * Later spreads win. In `running`, the second one replaces the 42 second run with a run that has a
 * start and no end. `drafting` sets three fields to undefined to take away what `usual` holds.
 */
const STATES: Record<string, EnvSetupState & { project: Project }> = {
  drafting: { ...usual, project, form: undefined, definition: undefined, usage: undefined },
  running: {
    ...{ ...usual, project: { ...project, env_status: 'running' }, summary },
    ...{ finished: { hadNeeds: true, form, draftSeconds: 42 }, run: { startMs: Date.now() } },
  },
  failed: {
    ...{ ...usual, error: new NetworkError(), run: seconds(31) },
    project: {
      ...{ ...project, env_status: 'failed' },
      env_error: 'npm ERR! 404 @leaf-kettle/labels is not in this registry',
    },
  },
  ready: { ...usual, project: { ...project, env_status: 'ready' } },
  published: { ...usual, project: { ...project, env_status: 'published' } },
};

const nothing = () => undefined;

/** How a project gets its cloud environment: what is confirmed, and how the setup goes. */
export default function EnvSetup() {
  const t = useT();
  // A state initializer keeps the same app from one render to the next, so the provider's value
  // stays stable.
  const [app] = useState(() => {
    const services = { call: async () => ({}), socket: () => ({ open: nothing }) };
    return createAppServices(services as unknown as Services, fakePlatform());
  });
  // Needs `app.api.call`, so it comes after the app. `setTimeout` returns 0 without keeping its
  // callback, so work put off through this scheduler never runs. The five transcripts share this
  // one setup.
  const [setup] = useState(() =>
    createEnvSetup({
      ...{ projectId: 'shop', call: app.api.call, onProjectChange: nothing, nowMs: Date.now },
      scheduler: { setTimeout: () => 0 as never, clearTimeout: nothing },
    }),
  );
  return (
    <AppServicesProvider value={app}>
      <div className="gal-group">
        <h2>{t(texts.review)}</h2>
        <EnvReviewCard
          projectId="gallery"
          initial={form}
          attn
          onClose={nothing}
          onFinish={async () => false}
        />
      </div>
      {Object.entries(STATES).map(([name, state]) => (
        <div key={name} className="gal-group">
          <h2>{t(texts[name as keyof typeof texts])}</h2>
          <div className="es-column">
            <SetupTranscript
              state={state}
              setup={setup}
              hasPlan={name !== 'published'}
              onStartTask={nothing}
            />
          </div>
        </div>
      ))}
    </AppServicesProvider>
  );
}
