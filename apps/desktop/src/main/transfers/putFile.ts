/*
 * Sends one file from disk through `putBytes`, after checking that its size still equals the one
 * in `put`. `putLimits` supplies the origins and rules for that call. The handle stays open for
 * the whole transfer and is closed on each way out.
 */
import type { TextPair } from '@qd/core/text.ts';
import { BLOB_ORIGIN } from '../config.ts';
import { uploadOrigins } from '../page/csp.ts';
import { tr } from '../i18n.ts';
import type { LocalDeps } from '../localServices.ts';
import { putBytes, type Put, type PutLimits } from './putBytes.ts';
import { openRealFile, readChunks } from './readFile.ts';

const texts = {
  onlyFiles: { zh: '只能上传文件', en: 'Only files can be uploaded.' },
} satisfies Record<string, TextPair>;

/** Where this run may send files. */
export function putLimits({ site, shell, log }: LocalDeps): PutLimits {
  const origins = uploadOrigins(site.apiBase, BLOB_ORIGIN);
  return { origins, allowLoopbackHttp: !shell.app.packaged, log };
}

/** As `putBytes`. A file that isn't as large as when it was chosen counts as broken off. */
export async function putFile(
  real: string,
  put: Omit<Put, 'chunks'>,
  limits: PutLimits,
): Promise<number> {
  const file = await openRealFile(real);
  if (!file) throw new Error(tr(texts.onlyFiles));
  try {
    if (file.size === put.size) {
      // The `await` matters: without it, `finally` would close the handle while `readChunks` still
      // reads from it.
      return await putBytes({ ...put, chunks: readChunks(file.handle, put.size) }, limits);
    }
    limits.log(`[upload] 文件大小与选中时不一致（${file.size} ≠ ${put.size}），按失败处理`);
    return 0;
  } finally {
    await file.handle.close();
  }
}
