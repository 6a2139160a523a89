import { HttpAbortError } from '@qd/core/runtime.ts';
import type { UploadOptions } from '../attachmentSettings.ts';

export interface UploadPut extends Pick<UploadOptions, 'onProgress' | 'signal'> {
  url: string;
  contentType: string;
  file: Blob;
}

/**
 * Puts a file at an address that is signed for it alone, and therefore gets nothing that tells who the
 * user is. Resolves to the HTTP status, 0 without an answer.
 */
export function putToUploadUrl({
  url,
  contentType,
  file,
  onProgress,
  signal,
}: UploadPut): Promise<number> {
  return new Promise((resolve, reject) => {
    // `fetch` doesn't tell how far an upload is.
    const request = new XMLHttpRequest();
    const abort = () => request.abort();
    const end = (settle: () => void) => () => {
      signal?.removeEventListener('abort', abort);
      settle();
    };

    request.upload.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
      if (lengthComputable && total > 0) onProgress?.(loaded / total);
    });
    request.addEventListener(
      'load',
      end(() => resolve(request.status)),
    );
    request.addEventListener(
      'error',
      end(() => resolve(0)),
    );
    request.addEventListener(
      'abort',
      end(() => reject(new HttpAbortError())),
    );
    signal?.addEventListener('abort', abort);
    request.open('PUT', url);
    request.setRequestHeader('Content-Type', contentType);
    request.send(file);
  });
}
