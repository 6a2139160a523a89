import type { Session } from '@qd/contracts/session.ts';
import type { AppServices } from '#app/appServices.ts';
import { downloadFile } from '#kit/page/downloadFile.ts';

/** What the app itself began isn't the user's to hand on. */
export function isExportableSession({ kind, surface }: Pick<Session, 'kind' | 'surface'>): boolean {
  return kind !== 'system_repair' && surface !== 'assistant';
}

/** Saves a chat as a file that can be imported again. Resolves to the file's name. */
export async function exportSessionShare(
  call: AppServices['api']['call'],
  session_id: string,
): Promise<string> {
  const { download_url, filename } = await call('session.ExportSessionShare', {
    session_id,
    include_native: false,
  });
  downloadFile(download_url, filename);
  return filename;
}
