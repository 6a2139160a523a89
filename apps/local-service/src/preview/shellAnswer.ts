/*
 * Builds the page that holds a local site in an iframe. `previewShell` and `previewPointing` are
 * put into its script as source text and run in the browser, so they can use only their arguments
 * and browser globals, not the imports or constants of their modules.
 */
import { EMBEDDERS } from '../http/origins.ts';
import { STATUS_META } from './noticePage.ts';
import { previewPointing } from './previewPointing.ts';
import { previewShell } from './previewShell.ts';

/** On the host of a framed site, the only address that isn't the site's. */
export const SHELL_PATH = '/__qd_preview';

/**
 * The `[hidden]` rule is needed for the iframe: its `display: block` would otherwise win over the
 * browser's own rule for hidden elements.
 */
const STYLE = `
  html, body, iframe { margin: 0; width: 100%; height: 100%; border: 0; overflow: hidden; }
  iframe { display: block; background: #fff; }
  .outline { position: fixed; top: 0; left: 0; outline: 2px solid #3a71c3; outline-offset: 3px;
    pointer-events: none; }
  button { position: fixed; top: -10px; left: -10px; width: 20px; height: 20px; padding: 0;
    border: 0; border-radius: 50%; background: #3a71c3; color: #fff; font: 600 11px/20px sans-serif;
    box-shadow: 0 0 0 2px #fff; cursor: pointer; }
  button:focus-visible { outline: 2px solid #3a71c3; outline-offset: 3px; }
  [hidden] { display: none; }
`;

/** The page that frames a site for the app's preview panel. */
export function shellAnswer(port: number): Response {
  const html = `<!doctype html>
<meta charset="utf-8">
<title>localhost:${port}</title>
<style>${STYLE}</style>
<iframe title="localhost:${port}" allow="fullscreen; clipboard-write"></iframe>
<div class="outline" hidden></div>
<script>(${previewShell.toString()})(${port}, ${JSON.stringify(STATUS_META)}, ${previewPointing.toString()})</script>`;
  // `frame-ancestors` limits who may frame this page; it has no say over the site inside it.
  return new Response(html, {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy': `frame-ancestors ${EMBEDDERS}`,
    },
  });
}
