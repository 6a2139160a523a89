import createSanitizer, { type Config, type DOMPurify } from 'dompurify';
import { safeUrl } from '../../page/safeUrl.ts';
import { commonWords } from '../../text/commonWords.ts';
import { translate } from '../../text/language.ts';
import { isAllowedSize } from './allowedSize.ts';

// What is left of HTML that an agent writes: text, structure and formulas. Nothing in it runs, loads,
// is sent, covers the page or can be taken for a part of the interface.

const CONFIG = {
  USE_PROFILES: { html: true, mathMl: true },
  FORBID_TAGS: [
    'style',
    'form',
    'dialog',
    'video',
    'audio',
    'source',
    'track',
    'picture',
    'button',
    'textarea',
    'select',
    'option',
    'optgroup',
    'datalist',
    'fieldset',
    'legend',
    'output',
    // It presses a control elsewhere in the page. The others move or grow out of their place.
    'label',
    'mpadded',
    'marquee',
    'big',
  ],
  FORBID_CONTENTS: ['style', 'script'],
  FORBID_ATTR: [
    'style',
    'action',
    'formaction',
    'srcset',
    'poster',
    'background',
    'popover',
    'popovertarget',
    'popovertargetaction',
    'download',
    'placeholder',
    // The interface finds its own parts by these: a reply with a modal dialog in it would stop every
    // shortcut, and one with marked links would have them clicked.
    'role',
    'for',
    // Would come before everything else in the order of the Tab key.
    'tabindex',
    // Each multiplies the size of the one around it.
    'mathsize',
  ],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
  ADD_TAGS: ['svg', 'path'],
  ADD_ATTR: ['d', 'viewBox', 'preserveAspectRatio', 'xmlns', 'target'],
  SANITIZE_NAMED_PROPS: true,
} satisfies Config;

/** Attributes that take up room. */
const SIZES = [
  'width',
  'height',
  'size',
  'border',
  'cellpadding',
  'cellspacing',
  'depth',
  'lspace',
  'rspace',
  'minsize',
  'maxsize',
  'linethickness',
];
const ALLOWED_CLASS = /^(?:md-[\w-]+|language-[\w+#.-]+)$/;

let sanitizer: DOMPurify | null | undefined;
let hasWarned = false;

/** Null when there is no sanitiser or it failed: then the HTML must be shown as text. */
export function sanitizeHtml(html: string): string | null {
  try {
    return getSanitizer()?.sanitize(html, CONFIG) ?? null;
  } catch (error) {
    if (!hasWarned) console.warn('[qd-markdown] HTML 净化失败，按文字显示', error);
    hasWarned = true;
    return null;
  }
}

function getSanitizer(): DOMPurify | null {
  if (sanitizer === undefined) {
    // An instance of its own: hooks hold for all who share one.
    const own = typeof window === 'undefined' ? null : createSanitizer(window);
    own?.addHook('afterSanitizeAttributes', cleanElement);
    sanitizer = own?.isSupported ? own : null;
  }
  return sanitizer;
}

function cleanElement(element: Element): void {
  keepOwnClasses(element);
  for (const name of SIZES) {
    const size = element.getAttribute(name);
    if (size !== null && !isAllowedSize(size, element.localName)) element.removeAttribute(name);
  }
  // Below zero, a formula grows without end.
  if (element.getAttribute('scriptlevel')?.includes('-')) element.removeAttribute('scriptlevel');

  if (element.localName === 'input') keepCheckbox(element);
  else if (element.localName === 'img') element.replaceWith(linkToImage(element));
  else if (element.localName === 'a' || element.localName === 'area') cleanLink(element);
  else removeAttributes(element, ['src', 'href', 'xlink:href']);
}

function keepOwnClasses(element: Element): void {
  if (!element.hasAttribute('class')) return;
  const kept = Array.from(element.classList).filter((name) => ALLOWED_CLASS.test(name));
  if (kept.length > 0) element.setAttribute('class', kept.join(' '));
  else element.removeAttribute('class');
}

/** A list of tasks keeps its check boxes, which show but can't be ticked. */
function keepCheckbox(input: Element): void {
  if (input.getAttribute('type')?.toLowerCase() !== 'checkbox') {
    input.remove();
    return;
  }
  const isChecked = input.hasAttribute('checked');
  removeAttributes(input, input.getAttributeNames());
  input.setAttribute('type', 'checkbox');
  input.setAttribute('disabled', '');
  if (isChecked) input.setAttribute('checked', '');
}

/** Images inside HTML are never loaded. */
function linkToImage(image: Element): HTMLAnchorElement {
  const link = document.createElement('a');
  link.textContent = image.getAttribute('alt') || translate(commonWords.image);
  link.setAttribute('href', image.getAttribute('src') ?? '');
  cleanLink(link);
  return link;
}

function cleanLink(link: Element): void {
  const url = safeUrl(link.getAttribute('href'));
  removeAttributes(link, ['xlink:href', 'href', 'target']);
  if (!url) return;

  link.setAttribute('href', url);
  link.setAttribute('target', '_blank');
  const relations = link.getAttribute('rel')?.split(/\s+/).filter(Boolean) ?? [];
  link.setAttribute('rel', [...new Set([...relations, 'noopener', 'noreferrer'])].join(' '));
}

function removeAttributes(element: Element, names: readonly string[]): void {
  for (const name of names) element.removeAttribute(name);
}
