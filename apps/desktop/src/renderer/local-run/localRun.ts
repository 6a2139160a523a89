/*
 * Builds the page's port for sessions that run on this computer. Requests to the local program go
 * through `helper`, while quitting and the saved default location need the bridge and are absent
 * without it. The choice of where to run and the folder handler live in this closure, so they last
 * as long as the port.
 */
import { randomId } from '@qd/browser/randomId.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import { isRecord } from '@qd/core/json.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type {
  FolderAuthHandler,
  HelperPort,
  LocalRunPort,
  RunLocation,
} from '@qd/core/platform/localRun.ts';
import { createTestHooks, type LocalRunTestHooks } from './localRunTestHooks.ts';
import { createQuitQuestions } from './quitQuestions.ts';
import { startLocalSession } from './startLocalSession.ts';

export interface LocalRunOptions {
  bridge?: DesktopBridge;
  newId?: () => string;
  /** Receives the handles by which a screenshot script plays the host. */
  testHooks?: (hooks: LocalRunTestHooks) => void;
}

/** Sessions that run on this computer. */
export function createLocalRun(
  helper: HelperPort,
  { bridge, newId = randomId, testHooks }: LocalRunOptions = {},
): LocalRunPort {
  const choices = createListeners<RunLocation>();
  let choice: RunLocation = 'cloud';
  let askForFolder: FolderAuthHandler | undefined;
  const quit = bridge && createQuitQuestions(bridge);
  // A function, not the value: no handler is set yet, and the hooks must find the one in place
  // when they are called.
  testHooks?.(createTestHooks({ helper, quit, askForFolder: () => askForFolder }));

  return {
    runLocationChoice: () => choice,
    setRunLocationChoice(location) {
      if (location === choice) return;
      choice = location;
      choices.emit(location);
    },
    onRunLocationChoiceChanged: choices.add,
    onFolderAuthRequired(handler) {
      // There is one slot, so a later handler replaces the earlier one.
      askForFolder = handler;
      return () => {
        // If B has replaced A, a late removal of A must leave B in place.
        if (askForFolder === handler) askForFolder = undefined;
      };
    },
    async onSessionCreated(session, start) {
      if (start.run_location !== 'local') return;
      // The handler is read at this moment; one set or removed later doesn't affect a start
      // already under way.
      await startLocalSession(session, start, { helper, askForFolder, newId });
    },
    // Asked anew each time: another user has another id.
    async thisDeviceId() {
      // A failed request counts as an unknown id, which the caller gets as null.
      const answer = await helper.request('devices.local').catch(() => undefined);
      const { deviceId, device_id } = isRecord(answer) ? answer : {};
      return [deviceId, device_id].find((id) => typeof id === 'string') ?? null;
    },
    ...(quit && { onQuitRequested: quit.onQuitRequested, replyQuit: quit.replyQuit }),
    ...(bridge && {
      async getDefaultRunLocation() {
        const { defaultRunLocation } = await bridge.invoke('app:getSystemPrefs');
        // 'auto' stands for a preference that was never saved.
        return defaultRunLocation ?? 'auto';
      },
      async setDefaultRunLocation(location) {
        const prefs = await bridge.invoke('app:setSystemPrefs', { defaultRunLocation: location });
        // What the host reports as saved takes precedence over what was asked for.
        return prefs.defaultRunLocation ?? location;
      },
    }),
  };
}
