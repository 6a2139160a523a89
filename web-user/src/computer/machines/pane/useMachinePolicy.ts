import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { helperErrorText, parseHelperError } from '#app/helperErrors.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { loadMachinePolicy, rememberMachinePolicy } from '../machineLists.ts';
import { plain } from '../placeTexts.ts';
import { createPolicyEditor } from './createPolicyEditor.ts';
import { paneTexts as texts } from './paneTexts.ts';
import { policyView, type FullPolicy } from './policyRules.ts';

export type PolicySection = 'access' | 'permissions' | 'env';

/** Gives what to set, from the policy as it is when the change has its turn. */
export type SavePolicy = (
  section: PolicySection,
  change: (policy: FullPolicy) => MachinePolicy,
) => Promise<boolean>;

export interface PolicyNotice {
  section: PolicySection;
  text: string;
  isError?: true;
}

/** What a machine may do, with the way to change it and what came of the last change. */
export function useMachinePolicy(machine: Machine, canEdit: boolean) {
  const t = useT();
  const { api, platform } = useAppServices();
  const { workspace_id: workspaceId } = useSettingsEnv().me.workspace;
  const { machine_id: machineId } = machine;
  const [notice, setNotice] = useState<PolicyNotice>();
  const [editor] = useState(() =>
    createPolicyEditor({
      async send(fields) {
        if (!platform.helper) throw new Error('NOT_CONFIGURED: No local execution program');
        return platform.helper.request('local_exec.policy_set', fields);
      },
      onSaved: (policy) => rememberMachinePolicy(api, workspaceId, machineId, policy),
    }),
  );
  const { error } = useAsyncData(
    async () => editor.setStored(await loadMachinePolicy(api, workspaceId, machineId)),
    [editor, api, workspaceId, machineId],
  );
  const policy = useStore(editor, (state) => state.policy);

  const save: SavePolicy = async (section, change) => {
    if (!canEdit || !policy) return false;
    setNotice(undefined);
    try {
      await editor.save((known) => change(policyView(machine, known)));
      setNotice({ section, text: t(texts.saved) });
      return true;
    } catch (failure) {
      const { code, raw, text: why } = parseHelperError(failure);
      // The user has said no in the system's own box.
      if (code !== 'CANCELLED' && !raw.startsWith('CANCELLED')) {
        const scope = 'local_exec.policy_set';
        // The host looks at the folders and says, in the user's words, what is wrong with one.
        const isRefused = section === 'access' && code === 'INVALID_ARGUMENT' && why !== '';
        const generic = isRefused ? plain(why) : texts.saveFailed;
        const text = helperErrorText(failure, { scope, generic });
        setNotice({ section, text, isError: true });
      }
      return false;
    }
  };

  return {
    machineId,
    policy: policyView(machine, policy),
    isEditable: canEdit && policy !== undefined,
    loadError: policy ? undefined : error,
    notice,
    save,
  };
}
