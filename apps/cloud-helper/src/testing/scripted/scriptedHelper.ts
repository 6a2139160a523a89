import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { createHelper, type Helper, type HelperOptions } from '../../helper.ts';
import type { Methods } from '../../protocol.ts';
import { scriptFolderSync } from './folderSync.ts';
import { scriptHandoffs } from './handoffs.ts';
import { scriptedHarnesses } from './harnessSets.ts';
import { scriptLocalRuns } from './localRuns.ts';
import { openStage, type Stage } from './stage.ts';

export interface ScriptedHelperOptions extends HelperOptions {
  /** `none` or `old` in place of the usual set. */
  harnesses?: string;
}

/**
 * The program with a layer over it that plays what it refuses: agents that run on this computer, moves
 * between here and the cloud, folders in step. Everything else is done by the program itself.
 */
export function createScriptedHelper(options: ScriptedHelperOptions): Helper {
  const { emit, harnesses } = options;
  const real = createHelper(options);
  let baseUrl = '';
  let token: KelvaneToken = { access_token: '', user_id: '', expires_at: 0 };
  let stage: Stage | undefined;
  let scripted: Methods = {};

  function signIn(next: KelvaneToken): void {
    const isOther = token.user_id !== next.user_id;
    token = next;
    if (stage && !isOther) return;
    stage?.end();
    stage = openStage({ baseUrl, token: () => token, emit, ask: real.call });
    scripted = { ...scriptLocalRuns(stage), ...scriptHandoffs(stage), ...scriptFolderSync(stage) };
  }

  function signOut(): void {
    stage?.end();
    stage = undefined;
    scripted = {};
  }

  return {
    async call(method, params) {
      if (method === 'harness.detect') return scriptedHarnesses(harnesses);
      if (method === 'auth.clear') signOut();
      const play = lookUp(scripted, method);
      if (play) return play(params);
      const answer = await real.call(method, params);
      if (method === 'helper.init') baseUrl = String(params?.kelvane_base);
      if (method === 'auth.set') signIn(params as unknown as KelvaneToken);
      return answer;
    },
    close() {
      signOut();
      real.close();
    },
  };
}
