import { languageFromSystem } from '@qd/core/language.ts';
import type { TextPair } from '@qd/core/text.ts';
import { preparePage } from '@qd/web-user';
import { element } from './element.ts';

const texts = {
  failed: { zh: '启动失败，请重试', en: 'Couldn’t start. Try again' },
  retry: { zh: '重试', en: 'Retry' },
} satisfies Record<string, TextPair>;

/** Takes the place of an empty window when the host doesn't answer. */
export function showStartFailure(root: Element): void {
  const lang = languageFromSystem(navigator.languages);
  const retry = element(
    'button',
    { type: 'button', className: 'qd-btn qd-btn--secondary' },
    texts.retry[lang],
  );
  retry.addEventListener('click', () => window.location.reload());

  preparePage();
  const message = element('p', { role: 'alert', className: 'gate-h' }, texts.failed[lang]);
  const column = element('div', { className: 'gate-in' }, message, retry);
  root.replaceChildren(element('div', { className: 'gate' }, column));
}
