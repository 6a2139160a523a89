import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useAttachmentSupport } from '#models/agent-capabilities/index.ts';
import type { AttachmentSettings } from '../attachments/index.ts';
import { newTaskPageTexts as texts } from './newTaskPageTexts.ts';
import type { TaskForm } from './send/index.ts';

/** What may go with the messages of a task that has no chat yet. */
export function useTaskAttachments(
  { picked, execMachineId }: TaskForm,
  runsHere: boolean,
  hasPlace = true,
): AttachmentSettings {
  const t = useT();
  const { files } = useAppServices().platform;
  const { workspace_id } = useWorkspace().workspace;
  const localDevice = execMachineId !== undefined;
  const localRef = localDevice && files.localRef !== undefined;
  const support = useAttachmentSupport(workspace_id, picked.harness, { localDevice, localRef });
  const { captureScreen: screenshot } = files;
  if (runsHere) {
    return {
      images: false,
      imagesReason: t(texts.localNoImages),
      files: false,
      filesReason: t(texts.localNoFiles),
      screenshot,
    };
  }
  return {
    images: support.supported,
    imagesReason: support.unsupportedReason,
    files: support.files,
    filesReason: support.filesReason,
    // What waits from before may lie on this computer, and be too large for any other place.
    localRef: localRef || (!hasPlace && files.localRef !== undefined),
    screenshot,
  };
}
