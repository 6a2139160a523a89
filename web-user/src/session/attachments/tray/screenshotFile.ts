/*
 * Turns the bytes of a screen capture into a `File` with a translated name built from the local
 * date and time, so that it can be attached like a picked file.
 */
import { computerNow } from '@qd/browser/serviceClock.ts';
import type { ScreenCaptureResult } from '@qd/core/ipc/records.ts';
import { translate } from '#kit/text/language.ts';
import { trayTexts as texts } from './trayTexts.ts';

type Screenshot = Extract<ScreenCaptureResult, { ok: true }>;

/** A captured picture as a file that is named by its time. */
export function screenshotFile({ data, type }: Screenshot, at = new Date(computerNow())): File {
  // 9:05 becomes 09.05, with a dot because Windows allows no colon in file names.
  const two = (part: number) => String(part).padStart(2, '0');
  const name = translate(texts.screenshotName, {
    date: `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`,
    time: `${two(at.getHours())}.${two(at.getMinutes())}`,
  });
  const extension = type === 'image/jpeg' ? 'jpg' : 'png';
  return new File([new Uint8Array(data)], `${name}.${extension}`, {
    type,
    lastModified: at.getTime(),
  });
}
