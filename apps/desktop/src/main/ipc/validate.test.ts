/*
 * Pins down which arguments the IPC channels accept and the exact message for those they refuse.
 * Most cases go through `validateArgs`, so they test the table of rules together with the builders
 * beneath it. The path and address checks are also called directly, since other modules can use
 * them without a channel.
 */
import { IPC_INVOKE_CHANNELS, type InvokeChannel } from '@qd/core/ipc/channels.ts';
import { describe, expect, it } from 'vitest';
import { isAbsolutePath, isSafeExternalUrl, validateArgs } from './validate.ts';

const bounds = { x: 0, y: 0, width: 10, height: 10 };
const image = { session_id: 's', kind: 'image', content_type: 'image/png' };
/**
 * Written out here instead of imported, so that a change of the limit shows up as a failing test.
 */
const fiveMb = 5 * 1024 * 1024;

// Several rows sit on an edge. An optional argument may be undefined or an empty record, `params`
// may be missing or null, and a badge count may reach 999999. A file given by path may have size
// 0, path hashes also take relative paths, and a rectangle may carry further fields such as `top`.
describe('accepts', () => {
  it.each<[InvokeChannel, unknown]>([
    ['auth:getToken', undefined],
    ['auth:getToken', {}],
    ['auth:startLogin', { provider: 'google' }],
    ['app:setSystemPrefs', { keepInMenuBar: false }],
    ['helper:request', { method: 'devices.local' }],
    ['helper:request', { method: 'devices.local', params: null }],
    ['import:packLocal', { id: 'cx:2026/01/31/rollout-1.jsonl' }],
    ['import:pathHashes', { paths: ['C:\\Users\\a', 'relative'] }],
    ['files:upload', { id: '1', path: '/a', create: { session_id: 's', size: 0 } }],
    ['files:uploadBytes', { id: '1', data: new Uint8Array(3), create: { ...image, size: 3 } }],
    ['dialog:confirm', { message: '' }],
    ['notify:show', { title: 'Done', route: '/sessions/abc?tab=files' }],
    ['notify:setBadge', { count: 999_999 }],
    ['preview:show', { tabId: 't', url: 'https://a.test', bounds: { ...bounds, top: 0 } }],
  ])('%s with %j', (channel, arg) => {
    expect(validateArgs(channel, arg)).toBeNull();
  });
});

// Rows come as channel, message, argument, so that the test's title can name the message. Null is
// refused both by a channel without an argument and by one whose argument is optional.
describe('refuses', () => {
  it.each<[InvokeChannel, string, unknown]>([
    ['app:getInfo', '这个通道不接受参数', {}],
    ['app:getInfo', '这个通道不接受参数', null],
    ['auth:getToken', '应为对象', null],
    ['auth:getToken', 'forceRefresh：应为布尔值', { forceRefresh: 'yes' }],
    ['app:replyQuit', 'action：应为 cancel / whenDone / now 之一', { action: 'soon' }],
    ['app:getHardwareKey', 'userId：应为不超过 128 字的字符串', { userId: 'u'.repeat(129) }],
    ['shell:openInEditor', 'path：应为绝对路径', { path: 'notes.txt' }],
    ['files:stat', 'paths：应为不超过 1000 个绝对路径', { paths: Array(1001).fill('/a') }],
    [
      'import:packLocal',
      'id：应为 Codex 会话 id（cx:YYYY/MM/DD/<文件名>）',
      { id: 'cx:2026/01/31/..' },
    ],
    ['import:prepareLocal', 'id：应为 1～1024 字的字符串', { id: 'a\nb' }],
    ['projects:revealLocalFolder', 'projectId：应为 1～128 位的项目 ID', { projectId: '../x' }],
    [
      'files:upload',
      'create：多余的字段 url',
      { id: '1', path: '/a', create: { session_id: 7, url: 'https://evil.test' } },
    ],
    [
      'files:uploadBytes',
      'data 字节数（10）与 size（11）不一致',
      { id: '1', data: new Uint8Array(10), create: { ...image, size: 11 } },
    ],
    [
      'files:uploadBytes',
      'data：应为 1～5242880 字节的 Uint8Array',
      { id: '1', data: new Uint8Array(fiveMb + 1), create: { ...image, size: fiveMb + 1 } },
    ],
    ['notify:show', 'route：应为以 / 开头的应用内路由', { title: 'Done', route: '//evil.test' }],
    ['notify:show', 'route：应为以 / 开头的应用内路由', { title: 'Done', route: '/a b' }],
    ['notify:setBadge', 'count：应为非负整数', { count: 2.5 }],
    ['notify:setBadge', 'count：应为非负整数', { count: 1_000_000 }],
    [
      'menu:setAccelerators',
      'items：应为 {command, accelerator, label} 列表',
      { items: [{ command: 'a', accelerator: 'b' }] },
    ],
    [
      'preview:setBounds',
      'bounds：应为 {x, y, width, height}',
      { tabId: 't', bounds: { ...bounds, width: Infinity } },
    ],
  ])('for %s: %s', (channel, message, arg) => {
    // The exact text also fixes the order of the tests. With one byte too many, both `data` and
    // `size` break their limit, but `data` is named because it comes first in the shape. The
    // comparison of 10 bytes with size 11 is reached only because each number is acceptable by
    // itself.
    expect(validateArgs(channel, arg)).toBe(message);
  });
});

it('takes no field from an object’s prototype', () => {
  // Reading `lang` here would give 'en' through the prototype, yet the field must count as
  // missing.
  const inherited = Object.create({ lang: 'en' }) as object;
  expect(validateArgs('app:setLanguage', inherited)).toBe('lang：应为 zh / en 之一');
  // JSON.parse makes `__proto__` an ordinary own field. In an object literal the same name would
  // set the prototype, and there would be no extra field to find.
  const extra: unknown = JSON.parse('{"lang":"en","__proto__":{}}');
  expect(validateArgs('app:setLanguage', extra)).toBe('多余的字段 __proto__');
});

it('knows which channels take no argument', () => {
  // A text suits no rule in the table, so channels with a rule answer with some other message and
  // only those without one give this text.
  const withoutArgument = IPC_INVOKE_CHANNELS.filter(
    (channel) => validateArgs(channel, 'text') === '这个通道不接受参数',
  );
  // A new channel without a rule raises this number, which makes whoever adds it confirm that it
  // takes no argument.
  expect(withoutArgument).toHaveLength(27);
});

// `C:notes.txt` has a drive but no separator, so Windows reads it relative to that drive's current
// folder.
it.each([
  { path: '/home/a', linux: true, win32: true },
  { path: 'C:\\Users\\a', linux: false, win32: true },
  { path: 'c:/Users/a', linux: false, win32: true },
  { path: 'C:notes.txt', linux: false, win32: false },
  { path: '/a\0b', linux: false, win32: false },
  { path: '', linux: false, win32: false },
])('$path is absolute on Linux: $linux, on Windows: $win32', ({ path, linux, win32 }) => {
  // The platform is passed in, so both columns are tested whatever system runs the tests.
  expect(isAbsolutePath(path, 'linux')).toBe(linux);
  expect(isAbsolutePath(path, 'win32')).toBe(win32);
});

// Schemes compare without regard to case because the URL parser lowercases them. A bare host name
// has no scheme and does not parse, so it is refused as well.
it.each([
  ['https://example.test', true],
  ['MAILTO:a@example.test', true],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['example.test', false],
])('may %s leave the app: %s', (url, isSafe) => {
  expect(isSafeExternalUrl(url)).toBe(isSafe);
});
