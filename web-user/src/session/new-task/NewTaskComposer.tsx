import type { Project } from '@qd/contracts/project.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { NewTaskModelPicker } from '#models/model-choice/index.ts';
import {
  ComposerHost,
  draftFilesOf,
  useSlashCommandSource,
  type ComposerMessage,
} from '../composer/index.ts';
import { PermissionPicker } from '../permissions/index.ts';
import { newTaskPageTexts as texts, sendBlockText } from './newTaskPageTexts.ts';
import { isLocalProject, isOnThisComputer } from './selection/index.ts';
import type { PageEntry, Setup } from './setup/index.ts';
import { useAgentBlock } from './useAgentBlock.ts';
import { useTaskAttachments } from './useTaskAttachments.ts';

export interface NewTaskComposerProps {
  entry: PageEntry;
  setup: Setup;
  project: Project | undefined;
  /** The task belongs to no project. */
  none: boolean;
  /** Where its text stands. */
  draftKey: string;
  onSend: (message: ComposerMessage) => boolean | Promise<boolean>;
}

/** Where the first message is written, with all that the task will run with. */
export function NewTaskComposer(props: NewTaskComposerProps) {
  const { entry, setup, project, none, draftKey, onSend } = props;
  const t = useT();
  const { projects } = useShellActions();
  const { workspace, plan } = useWorkspace();
  const { values, place, capabilities } = setup;
  const { picked, execMachineId } = values;
  const agentBlock = useAgentBlock(entry.path, setup, project);
  const attachments = useTaskAttachments(values, place.runsHere, place.applied);
  const slash = useSlashCommandSource({
    workspace_id: workspace.workspace_id,
    project_id: project?.project_id,
    harness: picked.harness,
    exec_machine_id: execMachineId,
  });

  // With an agent that can't work there, the place isn't what the user has to hear of.
  const { send: check } = place;
  const isExcused = !check.ok && check.reason === 'host_unavailable' && agentBlock !== undefined;
  const isOnlyHere = isOnThisComputer(place.ctx, place.sel.projectId);
  const block = check.ok || isExcused ? undefined : sendBlockText(check, isOnlyHere);
  const isWithoutPlace = !none && !project && projects.data !== undefined;

  function send(message: ComposerMessage): boolean | Promise<boolean> {
    if (!agentBlock) return onSend(message);
    agentBlock.explain();
    return false;
  }

  return (
    <ComposerHost
      placeholder={t(texts.placeholder)}
      draftKey={draftKey}
      // With another choice, the text is for what was chosen last.
      projectId={entry.projectId === place.sel.projectId ? entry.projectId : undefined}
      memory={draftFilesOf(draftKey)}
      slash={slash}
      // Who writes doesn't wait for the place: a task that is sent sooner finds it by itself.
      disabled={place.applied && (isWithoutPlace || block !== undefined)}
      disabledReason={t(block ?? texts.newProjectFirst)}
      autoFocus
      attachments={attachments}
      onSend={send}
      left={
        <PermissionPicker
          value={values.permission}
          onChange={setup.setPermission}
          fullWarn={!setup.isCloud}
          cloud={setup.isCloud}
          cap={setup.permissionCap}
        />
      }
      right={
        <NewTaskModelPicker
          value={picked}
          onChange={setup.pick}
          caps={capabilities}
          ultracode={values.ultracode}
          onUltracode={setup.setUltracode}
          onUpgrade={() => plan.open()}
          plusLocked={!place.runsHere && (plan.gated || plan.unpaid)}
          noUltra={
            execMachineId !== undefined || (project !== undefined && isLocalProject(project))
          }
        />
      }
    />
  );
}
