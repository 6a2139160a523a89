import path from 'node:path';
import { planRequest } from '@qd/core/api/plan.ts';
import { isRecord } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import { confirm } from '../window/confirm.ts';
import { deviceName } from '../device/deviceName.ts';
import { helperRegistration } from './helperRegistration.ts';
import { tr } from '../i18n.ts';
import { getProject } from '../site/kelvaneApi.ts';
import type { LocalDeps, LocalServices } from '../localServices.ts';
import { checkHelperRequest } from './checkRequest.ts';
import type { ConsentSession } from './consent/consent.ts';
import { helperBinary } from './helperBinary.ts';
import { createHelperConfirm } from './helperConfirm.ts';
import type { HelperInitParams } from './protocol.ts';
import { spawnHelper } from './spawnHelper.ts';
import { createSupervisor } from './supervisor.ts';

const texts = {
  newChat: { zh: '新对话', en: 'New chat' },
} satisfies Record<string, TextPair>;

/** The program that works on this computer, and what stands between it and the page. */
export function createHelper(
  deps: LocalDeps,
): Pick<LocalServices, 'helper' | 'checkHelperRequest' | 'helperConfirm'> {
  const { shell, test, platform, log, emit, kelvaneGet, grants } = deps;
  const { home, userData } = shell.app.paths;

  const helper = createSupervisor({
    spawn() {
      if (deps.spawnFake) return deps.spawnFake();
      const file = findHelper(deps);
      return file === null ? null : spawnHelper(file, log);
    },
    init: () => initParams(deps),
    token: deps.token,
    registration: test ? undefined : helperRegistration(path.join(userData, 'helper-registration')),
    // On macOS the program starts at the first request.
    probe: platform !== 'darwin' && !test?.helperMock,
    onStatus: (status) => emit('helper:status', status),
    onEvents(events) {
      helperConfirm.observe(events);
      emit('helper:events', events);
    },
    log,
  });

  const helperConfirm = createHelperConfirm({
    async getSession(session_id) {
      const session = await kelvaneGet(planRequest('session.GetSession', { session_id }).url);
      return withSessionTitle(isRecord(session) ? session : {});
    },
    getProject: (projectId) => getProject(kelvaneGet, projectId),
    helper: helper.request,
    granted: grants.granted,
    home,
    confirm: (dialog) => confirm(deps.dialogParent, dialog),
  });

  return { helper, checkHelperRequest, helperConfirm };
}

/** The program's file. Null: this computer has none. */
export function findHelper({
  shell,
  distDir,
  platform,
}: Pick<LocalDeps, 'shell' | 'distDir' | 'platform'>) {
  const { packaged, paths } = shell.app;
  const { arch, env } = process;
  return helperBinary({ platform, packaged, execPath: paths.exe, distDir, arch, env });
}

async function initParams(deps: LocalDeps): Promise<HelperInitParams> {
  const { shell, site, platform, deviceId } = deps;
  const system = { win32: 'windows', darwin: 'macos' } as const;
  return {
    data_dir: path.join(shell.app.paths.userData, 'helper'),
    client_device_id: await deviceId.get(),
    device_name: deviceName(),
    client_version: `desktop/${shell.app.version}`,
    platform: platform === 'win32' || platform === 'darwin' ? system[platform] : 'linux',
    kelvane_base: site.apiBase,
  };
}

/** A chat that the agent hasn't named yet is called as in the sidebar. */
function withSessionTitle(session: ConsentSession): ConsentSession {
  return session.title?.trim() ? session : { ...session, title: tr(texts.newChat) };
}
