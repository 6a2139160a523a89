import type { ClipboardPort } from '@qd/core/platform/ports.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '../text/language.ts';
import { placeInReach } from './placeInReach.ts';

const clipboardTexts = {
  copyFailed: { zh: '复制失败，请手动复制', en: 'Couldn’t copy. Copy it manually' },
  noRead: {
    zh: '当前浏览器不支持读取剪贴板',
    en: 'This browser can’t read the clipboard',
  },
} satisfies Record<string, TextPair>;

export const webClipboard: ClipboardPort = {
  async writeText(text) {
    if (!(await copyText(text))) throw new Error(translate(clipboardTexts.copyFailed));
  },
  async readText() {
    const clipboard = pageClipboard();
    if (!clipboard?.readText) throw new Error(translate(clipboardTexts.noRead));
    return clipboard.readText();
  },
};

/** Whether the text reached the clipboard. */
export async function copyText(text: string | Promise<string>): Promise<boolean> {
  if (typeof text !== 'string') {
    if (await writeLater(text)) return true;
    try {
      return await copyText(await text);
    } catch {
      // There is no text to copy.
      return false;
    }
  }

  try {
    const clipboard = pageClipboard();
    if (clipboard?.writeText) {
      await clipboard.writeText(text);
      return true;
    }
  } catch {
    // Refused, for instance without focus. The older way may still work.
  }
  return copyTextFallback(text);
}

/**
 * Begins the write at once, while the user's gesture still allows it, and has the browser wait for
 * the text.
 */
async function writeLater(text: Promise<string>): Promise<boolean> {
  const clipboard = pageClipboard();
  if (!clipboard?.write || typeof ClipboardItem === 'undefined') return false;
  const type = 'text/plain';
  const blob = text.then((content) => new Blob([content], { type }));
  // The caller hears of a text that fails; here it must not count as unhandled.
  blob.catch(() => undefined);
  try {
    await clipboard.write([new ClipboardItem({ [type]: blob })]);
    return true;
  } catch {
    return false;
  }
}

/** Copies with the document's own command, which also works on pages without TLS. */
function copyTextFallback(text: string): boolean {
  const focused = document.activeElement;
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  Object.assign(area.style, { position: 'fixed', top: '0', left: '0', opacity: '0' });
  placeInReach().append(area);
  area.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}

function pageClipboard(): Partial<Clipboard> | undefined {
  return window.isSecureContext ? navigator.clipboard : undefined;
}
