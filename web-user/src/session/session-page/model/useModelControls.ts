import type { EffortLevel } from '@qd/contracts/common.ts';
import type { MessageOptions } from '@qd/contracts/messages.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useMemo } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import { useModelSwitch, type ModelSwitchControl } from './useModelSwitch.ts';
import { usePickedEffort } from './usePickedEffort.ts';
import { useUltracodeSwitch, type UltracodeControl } from './useUltracodeSwitch.ts';

/** With what a session works, as its page shows and changes it. */
export interface ModelControls extends ModelSwitchControl, UltracodeControl {
  /** The effort that the user picked for the next messages. */
  picked?: EffortLevel;
  /** Goes along with every message. */
  messageOptions?: MessageOptions;
}

/** The same object as long as nothing has changed, so that the picker isn't drawn for each event. */
export function useModelControls(
  session: Session | undefined,
  reloadSession: () => Promise<void>,
): ModelControls {
  const [picked, setPicked] = usePickedEffort(session);
  const { ultracode, onUltracode } = useUltracodeSwitch(session, reloadSession);
  const modelSwitch = useModelSwitch({ session, reloadSession, setPicked });
  const { isSwitching } = modelSwitch;
  const latest = useLatest({ ...modelSwitch, onUltracode });
  const isNew = picked !== undefined && picked !== session?.reasoning_effort;

  return useMemo(
    () => ({
      picked,
      messageOptions: isNew ? { reasoning_effort: picked } : undefined,
      isSwitching,
      ultracode,
      onUltracode: (enabled) => latest.current.onUltracode(enabled),
      onEffort: (effort) => latest.current.onEffort(effort),
      onSwitch: (change) => latest.current.onSwitch(change),
      resumeOn: (request) => latest.current.resumeOn(request),
    }),
    [picked, isNew, isSwitching, ultracode, latest],
  );
}
