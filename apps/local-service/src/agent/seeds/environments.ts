/*
 * Describes how some sample projects are set up, and makes one past setup run for each of these
 * descriptions. `setupIdOf` ties the two together: seeding writes its result into the project, and
 * the run carries the same id. Both sides have to go on using it, or a project would point at a
 * run that doesn't exist.
 */
import type { EnvDefinition, SetupUsage } from '@qd/contracts/envDefinition.ts';
import type { SetupRun } from '../../environment/setupRuns.ts';

/**
 * `set -e` ends the script at the first command that fails, so the tests don't run after a failed
 * install.
 */
const SETUP = '#!/bin/bash\nset -e\nnpm ci\nnpm test\n';

/** How the sample projects are set up; the others have nothing to install. */
export const SAMPLE_ENV_DEFINITIONS: EnvDefinition[] = [
  {
    ...{ env_definition_id: 'env_tea_shop', project_id: 'p_tea_shop', runtime: 'Node 24' },
    setup: 'set -e\nnode --version\n\nnpm install\nnpm test\n',
    start: 'npm start',
    required_env: [{ name: 'PAYMENT_KEY' }, { name: 'LOG_LEVEL', sensitive: false }],
  },
  {
    ...{ env_definition_id: 'env_trail_notes', project_id: 'p_trail_notes', runtime: 'Node 24' },
    ...{ setup: SETUP, start: 'npm start' },
  },
  {
    ...{ env_definition_id: 'env_old_shop', project_id: 'p_old_shop', runtime: 'Node 18' },
    ...{ setup: SETUP, start: 'npm start' },
  },
  {
    ...{ env_definition_id: 'env_cards', project_id: 'p_tasting_cards', runtime: 'Node 24' },
    ...{ setup: SETUP, start: 'npm run dev' },
  },
  {
    ...{ env_definition_id: 'env_stock', project_id: 'p_stock_count', runtime: 'Node 24' },
    ...{ setup: SETUP, start: 'npm run dev' },
  },
];

/** As long as such messages are in truth. */
export const LONG_SETUP_ERROR = [
  'npm ERR! code E404',
  'npm ERR! 404 Not Found - GET https://registry.example.com/@leaf-kettle%2flabels',
  'npm ERR! 404',
  "npm ERR! 404  '@leaf-kettle/labels@^3.2.0' is not in this registry.",
  'npm ERR! 404',
  'npm ERR! 404 Note that you can also install from a tarball, folder, http url, or git folder.',
  'npm ERR! A complete log of this run can be found in: /root/.npm/_logs/2026-03-02T09_14_07_211Z-debug-0.log',
].join('\n');

/**
 * The runs all hold this same object, so a change made through one of them would show in the
 * others.
 */
const USAGE: SetupUsage = {
  ...{ model: 'claude-opus-5-5', reasoning_effort: 'high', context_tokens: 61_000 },
  ...{ input_tokens: 18_400, output_tokens: 2_900, cache_tokens: 64_700 },
  estimated_cost_usd: 0.2,
};

/** The id of a sample project's last setup. */
export const setupIdOf = (projectId: string) => `exe_${projectId}`;

export function sampleSetupRuns(nowMs: number): SetupRun[] {
  // The index sets both age and length. The first run began a day ago and took 31 seconds; the
  // third began three days ago and took 31 + 11 * 2 = 53. Reordering the definitions changes these
  // times.
  return SAMPLE_ENV_DEFINITIONS.map(({ project_id }, index) => {
    const startMs = nowMs - (index + 1) * 24 * 60 * 60_000;
    return {
      execution_id: setupIdOf(project_id),
      started_at: new Date(startMs).toISOString(),
      ends_at: new Date(startMs + (31 + 11 * index) * 1000).toISOString(),
      usage: USAGE,
    };
  });
}
