import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useAttachmentSupport } from '#models/agent-capabilities/index.ts';
import type { AttachmentSettings } from '../attachments/index.ts';
import { newTaskPageTexts as texts } from './newTaskPageTexts.ts';
import type { Setup } from './setup/index.ts';

/** What may go with the first message of a task. */
export function useTaskAttachments({ values, place }: Setup): AttachmentSettings {
  const t = useT();
  const { files } = useAppServices().platform;
  const { workspace_id } = useWorkspace().workspace;
  const localDevice = values.execMachineId !== undefined;
  const localRef = localDevice && files.localRef !== undefined;
  const support = useAttachmentSupport(workspace_id, values.picked.harness, {
    localDevice,
    localRef,
  });
  const { captureScreen: screenshot } = files;
  if (place.runsHere) {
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
    localRef,
    screenshot,
  };
}
