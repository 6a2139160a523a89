import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ProjectExport } from '@qd/contracts/project.ts';

/**
 * Where the export of a project stands.
 *
 *   idle → packing → ready ⇄ expired → idle, once the archive is gone
 *            └────→ error
 */
export type ExportStage = 'idle' | 'packing' | 'ready' | 'expired' | 'error';

export function exportStage(
  operationId: string | undefined,
  record: ProjectExport | undefined,
  nowMs = serviceNow(),
): ExportStage {
  if (operationId === undefined) return 'idle';
  const isOver = (time: string | undefined) => time !== undefined && Date.parse(time) <= nowMs;
  switch (record?.status) {
    case undefined:
    case 'accepted':
    case 'running':
      return 'packing';
    case 'succeeded':
      if (isOver(record.archive_expires_at)) return 'idle';
      return record.download_url && !isOver(record.download_expires_at) ? 'ready' : 'expired';
    default:
      return 'error';
  }
}

/** Undefined while nobody knows how much there is. */
export function exportProgressPercent(record: ProjectExport | undefined): number | undefined {
  const { total_bytes: total, uploaded_bytes: uploaded } = record ?? {};
  if (!total || uploaded === undefined) return undefined;
  return Math.min(100, Math.max(0, Math.round((uploaded / total) * 100)));
}

/** The service has the reason as text alone. Another try ends the same way. */
export function isMissingFilesError(text = ''): boolean {
  return /不存在|not exist|no such file|enoent/i.test(text);
}
