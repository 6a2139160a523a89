/*
 * Decides what the composer shows about a project's sync: nothing without a sync port, the upload
 * chip for a project that is only on this computer, and SyncStatus for the others. The project is
 * read from the service, and read again while its upload is under way, both on a timer and on
 * state events. Starting an upload from the chip triggers such a read, which is what sets the
 * polling going.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { loadCode } from '#app/late-parts/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton, useInterval, useToast } from '#kit/ui/index.ts';
import { isLocalOnly } from '../../handoff/isProjectLocalOnly.ts';
import { SyncGlyph } from './SyncGlyph.tsx';
import { SyncStatus } from './SyncStatus.tsx';

const ATTACH_POLL_MS = 3_000;

/** How a project is kept in step, or the way into the cloud for one that is only on this computer. */
export function ProjectSyncChip({ projectId }: { projectId: string }) {
  const { api, platform } = useAppServices();
  const { sync } = platform;
  // Without a sync port the loader yields undefined and sends no request.
  const { data: project, reload } = useAsyncData(
    async () => sync && api.call('project.GetProject', { project_id: projectId }),
    [api, sync, projectId],
  );
  const isAttaching =
    project !== undefined && isLocalOnly(project) && project.cloud_attach === 'attaching';

  // Polls only while attaching. Once a read shows another status, the timer and the listener below
  // stop together.
  useInterval(reload, ATTACH_POLL_MS, isAttaching);
  useEffect(() => {
    if (!isAttaching) return undefined;
    return sync?.onEvent((event) => {
      // Events for other projects and of other kinds are ignored; the timer covers a change that
      // no event tells of.
      if (event.kind === 'state' && event.projectId === projectId) void reload();
    });
  }, [sync, projectId, isAttaching, reload]);

  // The returns come after all hooks, which have to run in the same order on every render.
  if (!sync) return null;
  // A project that hasn't been read yet also lands here, and SyncStatus shows nothing unless it
  // finds a folder.
  if (!project || !isLocalOnly(project)) return <SyncStatus projectId={projectId} />;
  return (
    <CloudAttachChip
      projectId={projectId}
      attach={project.cloud_attach}
      onStarted={() => void reload()}
    />
  );
}

const texts = {
  attaching: { zh: '正在上传到云端', en: 'Uploading to the cloud' },
  failed: {
    zh: '上传到云端失败 · 点击重试',
    en: 'Upload to the cloud failed · click to retry',
  },
  localOnly: {
    zh: '项目只在这台电脑上 · 点击上传到云端',
    en: 'Project is only on this computer · click to upload to the cloud',
  },
} satisfies Record<string, TextPair>;

interface CloudAttachChipProps {
  projectId: string;
  attach: Project['cloud_attach'];
  /** The files are on their way. */
  onStarted: () => void;
}

function CloudAttachChip({ projectId, attach, onStarted }: CloudAttachChipProps) {
  const t = useT();
  const app = useAppServices();
  const toast = useToast();
  // Covers the time from the click until runFirstSync settles, before the project itself reads
  // 'attaching'.
  const [isAsking, setIsAsking] = useState(false);
  const isAttaching = attach === 'attaching';
  const hasFailed = attach === 'failed';

  async function start(): Promise<void> {
    // The button is only marked with aria-disabled, which doesn't block clicks, so this check is
    // what prevents a second start.
    if (isAsking || isAttaching) return;
    setIsAsking(true);
    try {
      const { runFirstSync } = await loadCode(() => import('../first-sync/runFirstSync.tsx'));
      // A falsy result leaves the chip as it was; otherwise the parent reads the project again.
      if (await runFirstSync(app, projectId)) onStarted();
    } catch (error) {
      toast(uiErrorText(error), { error: true });
    }
    // The catch swallows the error, so this line is reached after success, refusal and failure
    // alike, and the user can retry.
    setIsAsking(false);
  }

  return (
    <IconButton
      size="sm"
      tip="up"
      icon={<SyncGlyph look={isAttaching ? 'up' : 'off'} hot={isAttaching} need={hasFailed} />}
      label={t(isAttaching ? texts.attaching : hasFailed ? texts.failed : texts.localOnly)}
      // It keeps its focus and its tooltip.
      aria-disabled={isAttaching}
      onClick={start}
    />
  );
}
