import { HARNESS_IDS } from '@qd/contracts/common.ts';
import type { Session, SessionState } from '@qd/contracts/session.ts';
import { memo } from 'react';
import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSignedInUserId } from '#app/useSignedIn.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useAgentCapabilities } from '#models/agent-capabilities/index.ts';
import { isEffortLevel, ModelDisplay, ModelSwitchPicker } from '#models/model-choice/index.ts';
import {
  loadNewTaskModelChoice,
  saveNewTaskModelChoice,
} from '#models/model-choice/remembered/index.ts';
import { newSessionPrefsStoreOf } from '../../new-task/selection/index.ts';
import type { ModelControls } from './useModelControls.ts';

/** A paused session can go on with another model; these can't. */
const FIXED_STATES: ReadonlySet<SessionState> = new Set(['archived', 'deleted', 'remote']);

export interface SessionModelPickerProps {
  session: Session;
  controls: ModelControls;
}

/** The model of the open session, beside its composer. */
export const SessionModelPicker = memo(function SessionModelPicker({
  session,
  controls,
}: SessionModelPickerProps) {
  const { api, platform } = useAppServices();
  const userId = useSignedInUserId() ?? '';
  const { workspace, plan } = useWorkspace();
  const navigate = useNavigate();
  const { harness = 'claude_code', model, reasoning_effort: effort, project_id, state } = session;
  const caps = useAgentCapabilities(workspace.workspace_id, harness, { sessionState: state });
  if (FIXED_STATES.has(state)) {
    const known = isEffortLevel(effort) ? effort : undefined;
    return <ModelDisplay harness={harness} model={model} effort={known} />;
  }

  function startNewTask(other: string): void {
    const { effort: wanted } = loadNewTaskModelChoice();
    saveNewTaskModelChoice({ harness: other, ...(wanted && { effort: wanted }) });
    // Else the page would begin with the agent of the last task.
    const known = HARNESS_IDS.find((id) => id === other);
    const choice = { model: known && { harness: known }, source: undefined };
    void newSessionPrefsStoreOf(platform.storage).write(userId, choice);
    void navigate(`/new/${project_id}`);
  }

  return (
    <ModelSwitchPicker
      session={session}
      caps={caps}
      picked={controls.picked}
      isSwitching={controls.isSwitching}
      ultracode={controls.ultracode}
      onUltracode={(on) => void controls.onUltracode(on)}
      onEffort={controls.onEffort}
      onSwitch={(change) => void controls.onSwitch(change)}
      preview={(request) => api.call('session.PreviewSwitchModel', request)}
      onNewTaskWithHarness={project_id ? startNewTask : undefined}
      onUpgrade={() => plan.open()}
      plusLocked={session.control_side !== 'local' && (plan.gated || plan.unpaid)}
    />
  );
});
