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
import type { TaskForm } from '../send/index.ts';
import { changedPrefs, withPrefs, withSuggestion, type ChoiceState } from './choiceState.ts';
import type { PageEntry } from './usePageEntry.ts';
import { usePlace, type Place } from './usePlace.ts';

/** All that the user sets up before a task, and where each choice goes. */
export interface Setup {
  /** What the task will run with. */
  values: TaskForm;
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

/** The choices of a page where a task is written. One that was sent before begins with its own. */
export function useSetup(entry: PageEntry, own: TaskForm | undefined): Setup {
  const { user, workspace } = useWorkspace();
  const { user_id: userId } = user;
  const { workspace_id: workspaceId } = workspace;
  const { preferences } = usePreferences();
  const [state, setState] = useState<ChoiceState>(() => ({
    choice: own?.picked ?? loadLastNewTaskChoice(userId),
    hasPrefs: false,
    isSettled: own !== undefined,
    isPicked: own !== undefined,
  }));
  // Cloud tasks begin with full access, whatever the user prefers on their own computer.
  const [cloudPermission, setCloudPermission] = useState(own?.permission ?? 'full');
  const [localPermission, setLocalPermission] = useState(preferences.permission);
  const [ultracode, setUltracode] = useState(own?.ultracode ?? false);

  const picked = state.choice;
  const { harness } = picked;
  const capabilities = useAgentCapabilities(workspaceId, harness);
  const place = usePlace({
    entry,
    harness,
    localExec: capabilities.reported ? capabilities.supports_local_exec : undefined,
    hold: !state.hasPrefs,
  });
  const { prefs, runsHere, machines, remember } = place;

  const choices = useHarnessChoices(harness);
  let current = state;
  if (prefs && !current.hasPrefs) current = withPrefs(current, prefs);
  // They are the former agent's until the next drawing.
  const areOfAgent = current.choice.harness === harness;
  if (choices && areOfAgent && current.hasPrefs && !current.isSettled) {
    current = withSuggestion(current, runsHere ? undefined : choices.defaultChoice);
  }
  // Taken over at once, so that no view ever shows the choice before.
  if (current !== state) setState(current);

  const execMachineId = place.deviceId;
  const device = useMemo(
    () => machines?.filter(({ machine_id }) => machine_id === execMachineId),
    [machines, execMachineId],
  );
  const policies = useMachinePolicies(workspaceId, device, execMachineId !== undefined);
  const permissionCap = permissionCapOf(policies.get(execMachineId ?? '')?.permission_cap);

  const values: TaskForm = {
    picked,
    permission: runsHere ? localPermission : clampPermissionMode(cloudPermission, permissionCap),
    ultracode,
    execMachineId,
  };

  return {
    values,
    place,
    capabilities,
    isCloud: !runsHere && execMachineId === undefined,
    permissionCap,
    pick(choice, isAutomatic) {
      if (!isAutomatic) remember(changedPrefs(picked, choice));
      saveNewTaskModelChoice(choice);
      setState((now) => ({ ...now, choice, isPicked: now.isPicked || !isAutomatic }));
    },
    setPermission: runsHere ? setLocalPermission : setCloudPermission,
    setUltracode,
  };
}
