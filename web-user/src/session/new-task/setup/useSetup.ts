import type { PermissionMode } from '@qd/contracts/config.ts';
import { useMemo, useState } from 'react';
import { useHarnessChoices } from '#app/accounts/index.ts';
import { usePreferences } from '#app/preferences/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useMachinePolicies } from '#computer/machines/index.ts';
import { useAgentCapabilities, type LoadedCapabilities } from '#models/agent-capabilities/index.ts';
import type { NewTaskChoice } from '#models/model-choice/index.ts';
import {
  loadLastNewTaskChoice,
  saveNewTaskModelChoice,
} from '#models/model-choice/remembered/index.ts';
import { clampPermissionMode, permissionCapOf } from '../../permissions/index.ts';
import { heldFormOf, type HeldForm } from '../flow/index.ts';
import { changedPrefs, withPrefs, withSuggestion, type ChoiceState } from './choiceState.ts';
import type { HeldChat } from './useHeldChat.ts';
import type { PageEntry } from './usePageEntry.ts';
import { usePlace, type Place } from './usePlace.ts';

/** All that the user sets up before a task, and where each choice goes. */
export interface Setup {
  /** What the task will run with. */
  values: HeldForm;
  place: Place;
  capabilities: LoadedCapabilities;
  /** The task runs on the cloud server alone. */
  isCloud: boolean;
  /** The most that the chosen device lets agents do. */
  permissionCap: PermissionMode | undefined;
  /** `isAutomatic` when a choice was only corrected. */
  pick: (choice: NewTaskChoice, isAutomatic: boolean) => void;
  setPermission: (mode: PermissionMode) => void;
  setUltracode: (isOn: boolean) => void;
}

/**
 * The choices of the new-task page. A held chat brings its own, which take the place of the page's:
 * nothing is sent with other choices than those in view.
 */
export function useSetup(entry: PageEntry, held: HeldChat): Setup {
  const { user, workspace } = useWorkspace();
  const { user_id: userId } = user;
  const { workspace_id: workspaceId } = workspace;
  const { preferences } = usePreferences();
  const [state, setState] = useState<ChoiceState>(() => ({
    choice: loadLastNewTaskChoice(userId),
    hasPrefs: false,
    isSettled: false,
    isPicked: false,
  }));
  // Cloud tasks begin with full access, whatever the user prefers on their own computer.
  const [cloudPermission, setCloudPermission] = useState<PermissionMode>('full');
  const [localPermission, setLocalPermission] = useState(preferences.permission);
  const [ultracode, setUltracode] = useState(false);

  const heldForm = entry.isHeld ? held.form : undefined;
  const picked = heldForm?.picked ?? state.choice;
  const { harness } = picked;
  const capabilities = useAgentCapabilities(workspaceId, harness);
  const place = usePlace({
    entry,
    harness,
    localExec: capabilities.reported ? capabilities.supports_local_exec : undefined,
    hold: !state.hasPrefs,
  });
  const { prefs, runsHere, machines, remember } = place;

  const choices = useHarnessChoices(state.choice.harness);
  let current = state;
  if (prefs && !current.hasPrefs) current = withPrefs(current, prefs);
  // They are the former agent's until the next drawing.
  const areOfAgent = current.choice.harness === state.choice.harness;
  if (choices && areOfAgent && !current.isSettled) {
    current = withSuggestion(current, runsHere ? undefined : choices.defaultChoice);
  }
  // Taken over at once, so that no view ever shows the choice before.
  if (current !== state) setState(current);

  const execMachineId = heldForm ? heldForm.execMachineId : place.deviceId;
  const device = useMemo(
    () => machines?.filter(({ machine_id }) => machine_id === execMachineId),
    [machines, execMachineId],
  );
  const policies = useMachinePolicies(workspaceId, device, execMachineId !== undefined);
  const permissionCap = permissionCapOf(policies.get(execMachineId ?? '')?.permission_cap);
  const wanted = heldForm?.permission ?? cloudPermission;

  const values: HeldForm = {
    picked,
    permission: runsHere ? localPermission : clampPermissionMode(wanted, permissionCap),
    ultracode: heldForm?.ultracode ?? ultracode,
    execMachineId,
  };
  function changeHeld(fields: Partial<HeldForm>): void {
    const { store, thread } = held;
    if (thread) store.set({ ...thread, form: heldFormOf({ ...values, ...fields }) });
  }

  return {
    values,
    place,
    capabilities,
    isCloud: !runsHere && execMachineId === undefined,
    permissionCap,
    pick(choice, isAutomatic) {
      if (!isAutomatic) remember(changedPrefs(picked, choice));
      saveNewTaskModelChoice(choice);
      if (heldForm) changeHeld({ picked: choice });
      else setState((now) => ({ ...now, choice, isPicked: now.isPicked || !isAutomatic }));
    },
    setPermission(mode) {
      if (heldForm) changeHeld({ permission: mode });
      else if (runsHere) setLocalPermission(mode);
      else setCloudPermission(mode);
    },
    setUltracode(isOn) {
      if (heldForm) changeHeld({ ultracode: isOn });
      else setUltracode(isOn);
    },
  };
}
