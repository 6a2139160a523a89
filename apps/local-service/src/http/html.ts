/*
 * Builds whole HTML pages with their styles inline, and helps callers put together the forms on
 * them. signInPage is htmlPage with the mark on top and a header against framing. The title is
 * escaped here, but content and top go in as they come, so callers must run foreign text through
 * escapeHtml first.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Language } from '../operation.ts';

export interface PageOptions {
  status?: number;
  language?: Language;
  /** Stands above the title. */
  top?: string;
}

/**
 * Four levels up from this folder is the root that holds config, so moving this module means
 * changing the path.
 */
const BRAND = path.join(import.meta.dirname, '../../../../config/brands/tolvenar/assets');
/**
 * Read once on loading; a missing file keeps the module from loading. As base64 the mark fits into
 * the page itself, which then needs no second request.
 */
const mark = readFileSync(path.join(BRAND, 'mark.svg')).toString('base64');

/** A plain page for what the service itself has to say. It looks like the app's sign-in page. */
export function htmlPage(
  title: string,
  content: string,
  { status = 200, language = 'en', top = '' }: PageOptions = {},
): Response {
  // The head and body tags may be left out: the HTML parser supplies them.
  const html = `<!doctype html>
<html lang="${language}">
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width">
  <title>${escapeHtml(title)}</title>
  <style>
    :root { color-scheme: light dark; font: 14px/23px system-ui, sans-serif; }
    body {
      display: grid; place-content: center; justify-items: center; min-height: 92vh; margin: 0;
      padding: 0 16px 8vh; box-sizing: border-box; text-align: center;
      background: light-dark(#fcfcfd, #191b20); color: light-dark(#4f5460, #c2c5cd);
    }
    h1 { margin: 20px 0 12px; font-size: 20px; line-height: 28px; font-weight: 600;
      color: light-dark(#171b24, #f6f8fc); }
    p { margin: 0 0 16px; }
    a { color: light-dark(#31558a, #b1c6e8); }
    form { display: grid; gap: 12px; width: min(320px, 90vw); }
    input, button {
      box-sizing: border-box; width: 100%; height: 42px; padding: 0 12px; border-radius: 10px;
      border: 1px solid light-dark(rgb(36 40 49 / 0.17), rgb(236 238 242 / 0.17));
      background: light-dark(#fff, #21242a); color: light-dark(#242831, #eceef2); font: inherit;
    }
    button { font-weight: 500; cursor: pointer; }
    button:hover { background: light-dark(#f7f8fb, #1d1f25); }
    button.quiet { border-color: transparent; background: none; color: inherit; }
    :focus-visible { outline: 2px solid light-dark(#31558a, #b1c6e8); outline-offset: 2px; }
  </style>
  ${top}
  <h1>${escapeHtml(title)}</h1>
  ${content}
</html>`;
  const headers = { 'content-type': 'text/html; charset=utf-8' };
  return new Response(html, { status, headers });
}

/** A page on the way through sign-in. No other site may lay it invisibly below its own. */
export function signInPage(title: string, content: string, options?: PageOptions): Response {
  const top = `<img src="data:image/svg+xml;base64,${mark}" width="52" height="52" alt="">`;
  // top stands after the spread, so the mark replaces any top among the options.
  const page = htmlPage(title, content, { ...options, top });
  page.headers.set('content-security-policy', "frame-ancestors 'none'");
  return page;
}

/** Lets a form ask for the same address again, but for the fields that it has itself. */
export function hiddenFields(query: URLSearchParams, own: readonly string[] = []): string {
  // Submitting a GET form replaces the query of its address, so the other fields have to travel
  // along. For a=1&b=2&a=3 with b as the form's own, both values of a are kept, in order.
  return [...query]
    .filter(([name]) => !own.includes(name))
    .map(
      ([name, value]) =>
        `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(value)}">`,
    )
    .join('');
}

export function escapeHtml(text: string): string {
  // A single pass, so the ampersands it inserts aren't escaped again. Both kinds of quotes are
  // covered because the result also stands inside attributes; a double quote becomes &#34;.
  return text.replaceAll(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}
