import { readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import path from 'node:path';
import { Readable } from 'node:stream';
import { EMBEDDERS } from '../http/origins.ts';
import { viewer, type ViewerOptions } from './viewer.ts';

/** The client's own files. */
const CLIENT = path.dirname(path.dirname(createRequire(import.meta.url).resolve('@novnc/novnc')));

/** The page of a link, and what lies below it. */
export const PAGE_PATH = '/dev/v1/desktop';
export const STREAM_PATH = `${PAGE_PATH}/stream`;
const CLIENT_PATH = `${PAGE_PATH}/client/`;
const CLIENT_FILE = /^(core|vendor)(\/\w+)+\.js$/;

const POLICY = [
  "default-src 'none'",
  "script-src 'self' 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  "connect-src 'self'",
  // The client draws the pointer and pictures that it has made itself.
  'img-src data: blob:',
  `frame-ancestors ${EMBEDDERS}`,
].join('; ');

const STYLE = `
  html, body { margin: 0; width: 100%; height: 100%; overflow: hidden; }
  body { background: center / contain no-repeat; }
`;

/** The page that a link to a desktop leads to. `picture` shows until the stream draws. */
export function viewerPage(
  options: ViewerOptions,
  picture: Promise<Buffer | undefined> | undefined,
): Response {
  return new Response(Readable.toWeb(Readable.from(html(options, picture))) as ReadableStream, {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'referrer-policy': 'no-referrer',
      'content-security-policy': POLICY,
    },
  });
}

/** The client loads while the picture is taken, and all of its scripts at once. */
async function* html(
  options: ViewerOptions,
  picture: Promise<Buffer | undefined> | undefined,
): AsyncGenerator<string> {
  const scripts = readdirSync(CLIENT, { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll(path.sep, '/'))
    .filter((file) => CLIENT_FILE.test(file))
    .map((file) => `<link rel="modulepreload" href="${CLIENT_PATH}${file}">`);
  yield `<!doctype html>
<meta charset="utf-8">
<title>Cloud server</title>
<style>${STYLE}</style>
${scripts.join('\n')}
`;
  const image = (await picture)?.toString('base64');
  const style = image && ` style="background-image: url(data:image/png;base64,${image})"`;
  yield `<body${style ?? ''}>
<script type="module">
import Screen from '${CLIENT_PATH}core/rfb.js';
(${viewer.toString()})(Screen, ${JSON.stringify(options)});
</script>`;
}

/** A script of the client. */
export async function clientFile(pathname: string): Promise<Response | undefined> {
  const file = pathname.slice(CLIENT_PATH.length);
  if (!pathname.startsWith(CLIENT_PATH) || !CLIENT_FILE.test(file)) return undefined;
  const script = await readFile(path.join(CLIENT, file)).catch(() => undefined);
  return (
    script &&
    new Response(script, {
      headers: { 'content-type': 'text/javascript', 'cache-control': 'max-age=3600' },
    })
  );
}
