import type { UploadFile } from '../readFolder.ts';
import { UnreadableFileError } from './chosenFileErrors.ts';
import { gzipPieces } from './gzipPieces.ts';
import type { FromPackWorker, ToPackWorker } from './messages.ts';

const files: UploadFile[] = [];

onmessage = ({ data }: MessageEvent<ToPackWorker>) => {
  if (data.t === 'files') files.push(...data.files);
  else void pack(data.pieceBytes);
};

async function pack(pieceBytes: number): Promise<void> {
  try {
    for await (const bytes of gzipPieces(files, pieceBytes)) {
      const sha256 = await sha256Hex(bytes);
      // The browser keeps these out of the page's memory, and large ones on the disk.
      tell({ t: 'piece', piece: { blob: new Blob([bytes]), sha256 } });
    }
    tell({ t: 'end' });
  } catch (error) {
    // An error loses its class on the way to the page.
    if (error instanceof UnreadableFileError) tell({ t: 'unreadable', path: error.path });
    else tell({ t: 'failed', error });
  }
}

async function sha256Hex(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

function tell(message: FromPackWorker): void {
  postMessage(message);
}
