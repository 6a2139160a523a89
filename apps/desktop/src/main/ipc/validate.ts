/*
 * Decides whether the argument of a page's request may reach its handler. `validateArgs` looks the
 * channel up in one table of rules, and the answer is null or a message that names the offending
 * field. The table is put together once, when the module loads, from the named rules above it and
 * the small builders below it. The path and address checks stand on their own, so other parts of
 * the main process can apply the same limits.
 */
import type { InvokeChannel } from '@qd/core/ipc/channels.ts';
import type { SystemPrefs } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import { bool, isText, isWhole, list, oneOf, rule, shape, type Rule } from './rules.ts';

/** The largest image that the host takes from a page. */
export const MAX_IMAGE_BYTES = 5 * 1024 * 1024;

/** Whether the argument of a page's request is acceptable: null, or why not. */
export function validateArgs(channel: InvokeChannel, arg: unknown): string | null {
  // Within this function the name hides the imported builder `rule`.
  const rule = RULES[channel];
  if (rule) return rule(arg);
  // Only undefined counts as no argument: null and an empty record are refused too.
  return arg === undefined ? null : '这个通道不接受参数';
}

/** What may leave the app for the system's browser or mail program. */
export function isSafeExternalUrl(url: string): boolean {
  // Text that does not parse gives undefined here, which matches none of the schemes. The parser
  // lowercases the scheme, so `MAILTO:` passes as `mailto:`.
  const protocol = URL.parse(url)?.protocol;
  return protocol === 'http:' || protocol === 'https:' || protocol === 'mailto:';
}

/** Drive letters mean something on Windows alone. */
export function isAbsolutePath(value: unknown, platform = process.platform): value is string {
  // A NUL character would end the path early for system calls or make Node refuse it. An empty
  // text gets past this line but fails the next one.
  if (!isText(value, 0, 4096) || value.includes('\0')) return false;
  // The separator after the colon is required: `C:\a` and `c:/a` pass on Windows, while `C:a`
  // depends on the drive's current folder and fails.
  return value.startsWith('/') || (platform === 'win32' && /^[A-Za-z]:[\\/]/.test(value));
}

const absPath = rule((value) => isAbsolutePath(value), '应为绝对路径');
const appRoute = rule(isAppRoute, '应为以 / 开头的应用内路由');
const filledText = rule((value) => isText(value, 1, 128), '应为 1～128 字的字符串');
/**
 * Neither dots nor slashes are allowed, so an ID such as `../x` can't act as a path.
 */
const projectId = rule(
  (value) => typeof value === 'string' && /^[A-Za-z0-9_-]{1,128}$/.test(value),
  '应为 1～128 位的项目 ID',
);
/**
 * Looser than a project ID: spaces, slashes and other scripts pass, but no NUL or line break.
 */
const localSessionId = rule(
  (value) => isText(value, 1, 1024) && !/[\0\r\n]/.test(value),
  '应为 1～1024 字的字符串',
);
const codexSessionId = rule(isCodexSessionId, '应为 Codex 会话 id（cx:YYYY/MM/DD/<文件名>）');
const paths = list(1000, isAbsolutePath, '应为不超过 1000 个绝对路径');
/**
 * Unlike `paths`, this takes relative paths and those of another system, since it tests only
 * length and NUL.
 */
const anyPaths = list(
  500,
  (path) => isText(path, 1, 4096) && !path.includes('\0'),
  '应为不超过 500 个路径',
);
/**
 * `Number.isFinite` converts nothing, so a missing side, the text '10' and Infinity all fail.
 * Negative numbers and further fields pass.
 */
const rect = rule(
  (value) =>
    isRecord(value) && [value.x, value.y, value.width, value.height].every(Number.isFinite),
  '应为 {x, y, width, height}',
);
/**
 * An empty array is refused, which matches the lower limit of 1 for `size` below.
 */
const imageBytes = rule(
  (value) => value instanceof Uint8Array && isWhole(value.length, 1, MAX_IMAGE_BYTES),
  `应为 1～${MAX_IMAGE_BYTES} 字节的 Uint8Array`,
);

/**
 * Kept out of the table because its channel runs a second test on the same value. `str`, `whole`
 * and `opt` can be called here, above their declarations, only because function declarations are
 * hoisted; as constants they would fail while the module loads.
 */
const imageUpload = shape({
  id: str(128),
  data: imageBytes,
  create: shape({
    session_id: str(128),
    kind: oneOf('image'),
    content_type: oneOf('image/png', 'image/jpeg', 'image/webp', 'image/gif'),
    size: whole(1, MAX_IMAGE_BYTES, `应为 1～${MAX_IMAGE_BYTES} 的整数`),
    name: opt(str(1024)),
  }),
});

/**
 * All three fields are required. The list that uses it replaces the message of a bad item with its
 * own, so the page does not learn which field failed.
 */
const accelerator = shape({ command: str(128), accelerator: str(64), label: str(128) });

/** A channel that is missing here takes no argument. */
const RULES: { readonly [Channel in InvokeChannel]?: Rule } = {
  'app:getHardwareKey': shape({ userId: str(128) }),
  'app:setSystemPrefs': shape({
    keepInMenuBar: opt(bool),
    defaultRunLocation: opt(oneOf('auto', 'cloud')),
    autoCheckUpdates: opt(bool),
    autoDownloadUpdates: opt(bool),
  } satisfies Record<keyof SystemPrefs, Rule>),
  'app:replyQuit': shape({ action: oneOf('cancel', 'whenDone', 'now') }),
  'app:setLanguage': shape({ lang: oneOf('zh', 'en') }),
  'window:setFullScreen': shape({ on: bool }),
  'auth:startLogin': opt(shape({ provider: opt(oneOf('google', 'email')) })),
  'auth:getToken': opt(shape({ forceRefresh: opt(bool) })),
  // The method's own rules test the parameters.
  'helper:request': shape({ method: str(128), params: () => null }),
  'sync:authorizeFolder': shape({
    projectId: filledText,
    origin: opt(oneOf('local_run', 'handoff', 'attach_cloud', 'settings')),
  }),
  'projects:bindLocalFolder': shape({ token: filledText, projectId: filledText }),
  'projects:revealLocalFolder': shape({ projectId }),
  'projects:addLocalExtraFolder': shape({ projectId }),
  'net:probeLatency': shape({ url: str(512) }),
  'import:prepareLocal': shape({ id: localSessionId }),
  'import:packLocal': shape({ id: codexSessionId }),
  'import:uploadLocal': shape({
    token: str(128),
    originalSessionId: opt(str(256)),
    projectId: opt(projectId),
  }),
  'import:pathHashes': shape({ paths: anyPaths }),
  'import:discardLocal': shape({ token: str(128) }),
  'shell:openExternal': shape({ url: str(8192) }),
  'shell:revealInFinder': shape({ path: absPath }),
  'shell:openInEditor': shape({ path: absPath }),
  'files:stat': shape({ paths }),
  'files:upload': shape({
    id: str(128),
    path: absPath,
    create: shape({
      session_id: str(128),
      kind: opt(oneOf('image', 'attached_file')),
      content_type: opt(str(256)),
      size: whole(0, Number.MAX_SAFE_INTEGER, '应为非负整数'),
      name: opt(str(1024)),
    }),
  }),
  'files:uploadBytes': (value) => imageUpload(value) ?? sizeMismatch(value),
  'files:localRef': shape({ sessionId: str(128), path: absPath }),
  'files:copyLocal': shape({ id: str(128), sessionId: str(128), path: absPath }),
  'files:copyBytes': shape({
    id: str(128),
    sessionId: str(128),
    name: str(1024),
    data: rule((value) => value instanceof Uint8Array, '应为 Uint8Array'),
  }),
  'files:cancelCopy': shape({ id: str(128) }),
  'files:cancelUpload': shape({ id: str(128) }),
  'dialog:confirm': shape({ message: str(2000) }),
  'notify:show': shape({
    title: str(256),
    body: opt(str(2000)),
    sessionId: opt(str(128)),
    tag: opt(str(128)),
    route: opt(appRoute),
  }),
  'notify:setBadge': shape({ count: whole(0, 999_999, '应为非负整数') }),
  'menu:setAccelerators': shape({
    items: list(
      500,
      (item) => accelerator(item) === null,
      '应为 {command, accelerator, label} 列表',
    ),
  }),
  'preview:show': shape({ tabId: str(128), url: str(8192), bounds: rect }),
  'preview:setBounds': shape({ tabId: str(128), bounds: rect }),
  'preview:hide': shape({ tabId: str(128) }),
  'preview:close': shape({ tabId: str(128) }),
  'preview:capture': shape({ tabId: str(128) }),
};

/**
 * An empty text passes; rules that need at least one character use `isText` with a minimum
 * instead.
 */
function str(maxLength: number): Rule {
  return rule((value) => isText(value, 0, maxLength), `应为不超过 ${maxLength} 字的字符串`);
}

/**
 * The caller words the message, so it must be kept in step with the limits.
 */
function whole(min: number, max: number, message: string): Rule {
  return rule((value) => isWhole(value, min, max), message);
}

/** Null is not absent. */
function opt(test: Rule): Rule {
  // Only undefined skips the test. A field that is present as null goes to `test`, so `opt(bool)`
  // refuses it.
  return (value) => (value === undefined ? null : test(value));
}

function isAppRoute(value: unknown): boolean {
  // A second slash is refused because `//evil.test` would name another host, and a backslash
  // because browsers read it as a slash in web addresses. White space and control characters fail
  // too, while `/sessions/abc?tab=files` passes.
  return isText(value, 1, 512) && /^\/(?!\/)[^\s\\\p{Cc}]*$/u.test(value);
}

/**
 * The pattern allows dots in the file name, so `cx:2026/01/31/..` matches it and is stopped only
 * by the last test. That test also refuses two dots in the middle of a name.
 */
function isCodexSessionId(value: unknown): boolean {
  return (
    isText(value, 1, 1024) &&
    /^cx:\d{4}\/\d{2}\/\d{2}\/[A-Za-z0-9._-]+$/.test(value) &&
    !value.includes('..')
  );
}

/**
 * Call it only after `imageUpload` has returned null, since the cast relies on the shape having
 * been tested.
 */
function sizeMismatch(value: unknown): string | null {
  const { data, create } = value as { data: Uint8Array; create: { size: number } };
  // Both numbers are within limits by now, but they may still differ: 10 bytes announced as 11 are
  // refused here.
  if (data.length === create.size) return null;
  return `data 字节数（${data.length}）与 size（${create.size}）不一致`;
}
