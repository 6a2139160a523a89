import type { Project } from '@qd/contracts/project.ts';
import { useState } from 'react';
import { useErrorNotice, usePushNotice } from '#app/notices/index.ts';
import { useT } from '#kit/text/useT.ts';
import { harnessExecText, localOnlyHarnessText } from '#computer/machines/index.ts';
import { isLocalProject } from './selection/index.ts';
import type { Setup } from './setup/index.ts';

export interface AgentBlock {
  /** Says it, or once more. */
  explain: () => void;
}

/** The chosen agent can't work on the chosen device. Told when the user tries, or where all can't. */
export function useAgentBlock(
  scope: string,
  { values, place }: Setup,
  project: Project | undefined,
): AgentBlock | undefined {
  const t = useT();
  const pushNotice = usePushNotice();
  const [hasTried, setHasTried] = useState(false);
  const { harness } = values.picked;
  const { localExec } = place.ctx;
  const isOnlyThere = project !== undefined && isLocalProject(project);

  let text = isOnlyThere ? localOnlyHarnessText(harness, localExec) : undefined;
  if (!isOnlyThere && values.execMachineId) text = harnessExecText(harness, localExec);
  if (place.runsHere) text = undefined;
  if (!text && hasTried) setHasTried(false);

  const isShown = isOnlyThere || hasTried;
  const notice = text && { source: 'send', code: 'local_exec_unsupported', message: t(text) };
  useErrorNotice(scope, (isShown && notice) || null);
  return (
    notice && {
      explain() {
        if (isShown) pushNotice(scope, notice);
        else setHasTried(true);
      },
    }
  );
}
