/*
 * Combines what the agent supports with what the platform can do into the settings for
 * attachments. The session decides the agent and where its tools run, and the platform supplies
 * local references and screen capture.
 */
import type { Session } from '@qd/contracts/session.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAttachmentSupport } from '#models/agent-capabilities/index.ts';
import { useAttachmentUpload, type AttachmentSettings } from '../attachments/index.ts';

/** What may be attached to the messages of a session: nothing until it is known. */
export function useSessionAttachments(
  sessionId: string,
  session: Session | undefined,
): AttachmentSettings {
  const { files } = useAppServices().platform;
  const localDevice = session?.tool_exec_site === 'local_device';
  // Tells only that the platform has the function; nothing is called here.
  const localRef = files.localRef !== undefined;
  const support = useAttachmentSupport(session?.workspace_id, session?.harness, {
    localDevice,
    localRef,
    sessionState: session?.state,
  });
  // Local references need both conditions: tools that run on the local device and a platform that
  // can make them. The upload gets the same combined value, so the two can't disagree.
  return {
    images: support.supported,
    imagesReason: support.unsupportedReason,
    files: support.files,
    filesReason: support.filesReason,
    localRef: localDevice && localRef,
    upload: useAttachmentUpload(sessionId, localDevice && localRef),
    screenshot: files.captureScreen,
  };
}
