import { toAppUrl } from '../../origin.ts';
import type { BrowserPage } from '../page-control/browserPage.ts';
import type { Connection } from '../protocol.ts';

export interface DownloadHookOptions {
  connection: Connection;
  pages: () => Iterable<BrowserPage>;
  onDownloaded: (file: string) => void;
}

/** Lets the partition's rule judge each download as it begins. Allowed ones go where the user's do. */
export async function hookDownloads(options: DownloadHookOptions): Promise<void> {
  const { connection, pages, onDownloaded } = options;
  connection.on('Browser.downloadWillBegin', ({ frameId, guid, url }) => {
    const page = [...pages()].find((candidate) => candidate.hasFrame(frameId));
    const frame = page?.navigation?.frame(frameId) ?? null;
    const download = { url: toAppUrl(url), initiatorOrigin: frame?.origin ?? '', frame };
    if (page?.rules.mayDownload(download)) return;
    connection.tell('Browser.cancelDownload', { guid });
  });
  connection.on('Browser.downloadProgress', ({ state, filePath }) => {
    if (state === 'completed' && filePath) onDownloaded(filePath);
  });
  await connection.send('Browser.setDownloadBehavior', {
    behavior: 'default',
    eventsEnabled: true,
  });
}
