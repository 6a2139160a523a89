import type { TextPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';
import { useAgentCapabilities, type AgentCapabilitiesOptions } from './useAgentCapabilities.ts';

const attachmentTexts = {
  loadingCaps: { zh: '正在读取 Agent 能力…', en: 'Checking what this agent supports…' },
  imagesNeedServer: {
    zh: '云主机就绪后才能添加图片',
    en: 'Images can be added once your cloud server is ready',
  },
  noImages: { zh: '{agent} 暂不支持图片附件', en: '{agent} doesn’t support image attachments yet' },
  thisAgent: { zh: '当前 Agent', en: 'This agent' },
  localFiles: {
    zh: '本机执行的任务请在桌面客户端里添加文件',
    en: 'For tasks running on your computer, add files in the desktop app',
  },
  filesNeedServer: {
    zh: '云主机就绪后才能添加文件',
    en: 'Files can be added once your cloud server is ready',
  },
  filesNeedUpgrade: {
    zh: '云主机需要升级后才能发送文件',
    en: 'Your cloud server needs an upgrade to send files',
  },
} satisfies Record<string, TextPair>;

export interface AttachmentSupportOptions extends AgentCapabilitiesOptions {
  /** The session runs on this computer. */
  localDevice?: boolean;
  /** This app can hand a local session the files themselves, in place of a copy in the cloud. */
  localRef?: boolean;
}

/** What a message may carry, and why not. */
export interface AttachmentSupport {
  /** The message may carry images. */
  supported: boolean;
  unsupportedReason: string;
  files: boolean;
  filesReason: string;
}

export function useAttachmentSupport(
  workspaceId: string | undefined,
  harness: string | undefined,
  { localDevice = false, localRef = false, sessionState }: AttachmentSupportOptions = {},
): AttachmentSupport {
  const t = useT();
  const capabilities = useAgentCapabilities(workspaceId, harness, { sessionState });
  const { supports_images, supports_file_attachments, loading, reported } = capabilities;

  function imageUnsupportedReason(): string {
    if (loading) return t(attachmentTexts.loadingCaps);
    if (!workspaceId || (harness && !reported)) return t(attachmentTexts.imagesNeedServer);
    const agent = harness ? harnessDisplayName(harness) : t(attachmentTexts.thisAgent);
    return t(attachmentTexts.noImages, { agent });
  }

  function filesReason(): string {
    if (localDevice && !localRef) return t(attachmentTexts.localFiles);
    if (loading) return t(attachmentTexts.loadingCaps);
    if (!workspaceId || !reported) return t(attachmentTexts.filesNeedServer);
    return t(attachmentTexts.filesNeedUpgrade);
  }

  const files = supports_file_attachments && (!localDevice || localRef);
  return {
    // An agent that can't see images gets them as files, but never from this computer.
    supported: supports_images || (files && !localDevice),
    unsupportedReason: imageUnsupportedReason(),
    files,
    filesReason: filesReason(),
  };
}
