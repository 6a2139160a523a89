/*
 * Sends each invoke channel through the real registration and the real handlers, with fakes for
 * the shell and the services. The table holds one right call for each channel, with the operations
 * it must cause and the answer it must get. For every channel a fresh host is started, then a
 * foreign frame and a wrong argument are tried, and neither may cause anything. The right call
 * comes last, and its notes are compared with the table. Shell and services write to the same
 * list, so the order between them is tested too.
 */
import type { HostCalls } from '@qd/core/ipc/calls.ts';
import { IPC_INVOKE_CHANNELS, type InvokeChannel } from '@qd/core/ipc/channels.ts';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { fakeFrame } from '@qd/shell/testing/fakePage.ts';
import { afterEach, expect, it } from 'vitest';
import { deviceName } from '../device/deviceName.ts';
import { setMainLang } from '../i18n.ts';
import { registerIpc } from '../ipc/ipc.ts';
import type { HelperParams } from '../localServices.ts';
import { isTrustedOrigin } from '../page/trustedOrigin.ts';
import { createHandlers } from './index.ts';

/**
 * A field that is left out has a default in the test: no argument, no operations, and the answer
 * "done" that the noting services give.
 */
interface RightCall<Arg> {
  arg?: Arg;
  /** What the host is made to do. */
  does?: string[];
  /** Null for nothing. Services answer "done". */
  answers?: unknown;
}

/**
 * The test's own file is a path that surely exists wherever the test runs.
 */
const file = import.meta.filename;
const site = { apiBase: 'https://api.test', legal: { terms: 'terms', privacy: 'privacy' } };
/**
 * The notes hold JSON text, so the order of these keys matters: this becomes
 * {"session_id":"s1","size":3}.
 */
const create = { session_id: 's1', size: 3 };
const image = { ...create, kind: 'image', content_type: 'image/png' } as const;
const bounds = { x: 0, y: 0, width: 10, height: 10 };
const id = 'i1';
const projectId = 'p1';
const tabId = 't1';

/**
 * The mapped type asks for an entry for each channel and checks its argument, so a new channel
 * without a row does not compile. In the notes, strings appear in quotes and byte arrays as
 * objects with their indexes as keys: a single byte 1 reads {"0":1}.
 */
const rightCalls: { [Channel in InvokeChannel]: RightCall<HostCalls[Channel]['arg']> } = {
  'app:getInfo': {
    answers: {
      version: '1.0.0',
      platform: 'win32',
      arch: process.arch,
      languages: ['zh-CN'],
      terms: { fileManager: 'explorer', trayArea: 'notificationArea' },
      versionLabel: '1.0.0-preview',
      site,
      previewViews: false,
    },
  },
  'app:getDeviceId': { does: ['deviceId.get'] },
  'app:getDeviceName': { answers: deviceName() },
  'app:getHardwareKey': { arg: { userId: 'u1' }, does: ['auth.getToken'], answers: null },
  'app:resetDeviceId': {
    does: ['auth.signOut', 'deviceId.reset', 'helper.status', 'helper.restart'],
  },
  'app:getSystemPrefs': { does: ['systemPrefs.get'], answers: { hasTrayArea: true } },
  'app:setSystemPrefs': {
    arg: { keepInMenuBar: false },
    does: ['systemPrefs.set {"keepInMenuBar":false}'],
  },
  'app:replyQuit': { arg: { action: 'cancel' }, does: ['quitGuard.reply "cancel"'] },
  'app:setLanguage': { arg: { lang: 'en' }, answers: null },
  'window:minimize': { does: ['window.minimize'], answers: null },
  'window:toggleMaximize': { does: ['window.maximize'], answers: null },
  'window:close': { answers: null },
  'window:setFullScreen': { arg: { on: true }, does: ['window.setFullScreen true'], answers: null },
  'window:getState': {
    answers: { focused: false, maximized: false, fullscreen: false, trafficLights: null },
  },
  'auth:startLogin': { arg: { provider: 'google' }, does: ['auth.startLogin "google"'] },
  'auth:cancelLogin': { does: ['auth.cancelLogin'] },
  'auth:getToken': { arg: { forceRefresh: true }, does: ['auth.getToken true'] },
  'auth:signOut': { does: ['auth.signOut'], answers: null },
  'auth:isSignedIn': { answers: true },
  'updates:check': { does: ['updates.check'] },
  'updates:getStatus': { does: ['updates.status'] },
  'updates:download': { does: ['updates.download'] },
  'updates:install': { does: ['updates.install'] },
  'updates:localTasks': { does: ['quitGuard.busy'] },
  'updates:cancelInstall': { does: ['quitGuard.cancelInstall'] },
  'helper:getStatus': { does: ['helper.status'] },
  'helper:restart': { does: ['helper.restart'] },
  'helper:request': {
    arg: { method: 'sync.status', params: { a: 1 } },
    does: ['helperConfirm.check "sync.status" {"a":1}', 'helper.request "sync.status" "done"'],
  },
  'sync:authorizeFolder': {
    arg: { projectId, origin: 'settings' },
    does: ['folders.authorize {"projectId":"p1","origin":"settings"}'],
  },
  'projects:pickLocalFolder': { does: ['folders.pick'] },
  'projects:bindLocalFolder': {
    arg: { token: 'k', projectId },
    does: ['folders.bind {"token":"k","projectId":"p1"}'],
  },
  'projects:revealLocalFolder': { arg: { projectId }, does: ['folders.reveal "p1"'] },
  'projects:addLocalExtraFolder': { arg: { projectId }, does: ['folders.addExtra "p1"'] },
  'net:probeLatency': { arg: { url: 'https://a.test' }, does: ['latency.probe "https://a.test"'] },
  'import:prepareLocal': { arg: { id }, does: ['importer.prepare "i1"'] },
  'import:packLocal': {
    arg: { id: 'cx:2026/01/31/a.jsonl' },
    does: ['importer.pack "cx:2026/01/31/a.jsonl"'],
  },
  'import:uploadLocal': {
    arg: { token: 'k', originalSessionId: 'o', projectId },
    does: ['importer.upload "k" "o" "p1"'],
  },
  'import:pathHashes': { arg: { paths: ['/a'] }, does: ['folders.pathHashes ["/a"]'] },
  'import:discardLocal': { arg: { token: 'k' }, does: ['importer.discard "k"'] },
  'shell:openExternal': {
    arg: { url: 'mailto:a@example.test' },
    does: ['openExternal mailto:a@example.test'],
    answers: null,
  },
  'shell:revealInFinder': { arg: { path: file }, does: [`showFile ${file}`], answers: null },
  'shell:openInEditor': { arg: { path: file }, does: [`openFile ${file}`], answers: null },
  'dialog:pickFolder': { does: ['window.pickFolder', 'grants.grant "done"'] },
  'files:stat': {
    arg: { paths: [import.meta.dirname] },
    answers: [{ path: import.meta.dirname, size: expect.any(Number), isDir: true }],
  },
  'clipboard:saveImage': { does: ['pasteFolder.save {"0":1}'] },
  'files:upload': {
    arg: { id, path: '/a', create },
    does: ['uploader.upload {"id":"i1","path":"/a","create":{"session_id":"s1","size":3}}'],
  },
  'files:uploadBytes': {
    arg: { id, data: new Uint8Array(3), create: image },
    does: [expect.stringContaining('uploader.uploadBytes {"id":"i1","data":{"0":0')],
  },
  'files:localRef': {
    arg: { sessionId: 's1', path: file },
    does: ['helper.request "local_exec.prepare" {"session_id":"s1"}'],
    answers: { ok: false, reason: 'not_here' },
  },
  'files:copyLocal': {
    arg: { id, sessionId: 's1', path: '/a' },
    does: ['copier.copy "i1" "s1" "/a"'],
  },
  'files:copyBytes': {
    arg: { id, sessionId: 's1', name: 'a', data: new Uint8Array(1) },
    does: ['copier.copy "i1" "s1" {"name":"a","data":{"0":0}}'],
  },
  'files:cancelCopy': { arg: { id }, does: ['copier.cancel "i1"'] },
  'files:cancelUpload': { arg: { id }, does: ['uploader.cancel "i1"'] },
  'screen:capture': { does: ['screen.capture'] },
  'dialog:confirm': {
    arg: { message: 'Sure?' },
    does: [expect.stringContaining('window.ask {"kind":"question","message":"Sure?"')],
    answers: false,
  },
  'notify:show': {
    arg: { title: 'Done' },
    does: ['notification.create Done', 'notifyAuth.observe "shown"'],
    answers: null,
  },
  'notify:setBadge': { arg: { count: 3 }, answers: null },
  'notify:getPermission': { does: ['notifyAuth.get'] },
  'notify:requestPermission': {
    does: ['notification.create Tolvenar Cloud', 'notifyAuth.observe "prompted"', 'notifyAuth.get'],
  },
  'notify:openSettings': { does: ['openExternal ms-settings:notifications'], answers: null },
  'menu:setAccelerators': { arg: { items: [] }, answers: null },
  'preview:show': {
    arg: { tabId, url: 'https://a.test', bounds },
    does: ['preview.show "t1" "https://a.test" {"x":0,"y":0,"width":10,"height":10}'],
  },
  'preview:setBounds': {
    arg: { tabId, bounds },
    does: ['preview.setBounds "t1" {"x":0,"y":0,"width":10,"height":10}'],
  },
  'preview:hide': { arg: { tabId }, does: ['preview.hide "t1"'] },
  'preview:close': { arg: { tabId }, does: ['preview.close "t1"'] },
  'preview:capture': { arg: { tabId }, does: ['preview.capture "t1"'] },
};

/**
 * Starts a host with a loaded page and all handlers registered. Each test calls it anew, so no
 * notes or services carry over from one channel to the next.
 */
async function startHost() {
  const shell = createFakeShell({ languages: ['zh-CN'] });
  // The image that clipboard:saveImage finds and hands to the paste folder, hence {"0":1} in its
  // row.
  shell.system.clipboard = new Uint8Array([1]);
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  // The calls below need a page at the app's own address, as the sender's origin is tested.
  window.page.load('app://bundle/index.html');
  await Promise.resolve();
  window.page.finishLoad();

  // This is the shell's own list, not a copy. The services below add to it as well, which puts a
  // created notification and the signal observed after it in one sequence.
  const done = shell.calls as string[];
  // Emptied in place, so that notes from the start do not count. A new array would part the
  // services' notes from the shell's.
  done.length = 0;
  /** A service whose operations note their call. */
  const service = <Own extends object>(name: string, own = {} as Own) =>
    new Proxy(own, {
      // A property given in own wins, such as signedIn. For any other name there is a function
      // that notes its call, so an unexpected operation shows up in the comparison and does not
      // throw. Such a service must not be awaited itself: its "then" would be one of these
      // functions too, and the wait would never end.
      get: (_target, operation) =>
        Reflect.get(own, operation) ??
        (async (...args: unknown[]) => {
          // Arguments that are undefined leave no trace, so getToken without a flag is noted as
          // plain "auth.getToken". An argument that is itself the answer of another service reads
          // "done" in quotes, as in the row of helper:request.
          const texts = args.filter((arg) => arg !== undefined).map((arg) => JSON.stringify(arg));
          done.push([`${name}.${String(operation)}`, ...texts].join(' '));
          return 'done';
        }),
    }) as never;
  // For options that are a bare function, not an object. The call is still noted under both names,
  // as "latency.probe".
  const operation = (name: string, key: string) => service<object>(name)[key] as never;

  const handlers = createHandlers({
    app: shell.app,
    system: shell.system,
    platform: 'win32',
    // The window commands act on the fake window itself, so their notes come from the shell.
    mainWindow: () => window,
    dialogParent: async () =>
      ({
        destroyed: false,
        pickFolder: operation('window', 'pickFolder'),
        ask: operation('window', 'ask'),
      }) as never,
    openSession: () => {},
    openRoute: () => {},
    auth: service('auth', { signedIn: true }),
    authReady: Promise.resolve(),
    deviceId: service('deviceId'),
    systemPrefs: service('systemPrefs'),
    notifyAuth: service('notifyAuth'),
    quitGuard: service('quitGuard'),
    preview: service('preview'),
    latencyProbe: operation('latency', 'probe'),
    grants: service('grants', { granted: async (path: string) => path }),
    pasteFolder: service('pasteFolder'),
    pasteWatch: { hasPasted: async () => true },
    captureScreen: operation('screen', 'capture'),
    home: '/home/user',
    site,
    features: { previewViews: false },
    helperBundled: false,
    helper: service('helper'),
    // Lets any method pass with its parameters unchanged, so the confirmation is noted with what
    // the page sent.
    checkHelperRequest: (_method, params) => ({ ok: true, params: params as HelperParams }),
    helperConfirm: service('helperConfirm'),
    updates: service('updates'),
    uploader: service('uploader'),
    attachCopier: service('copier'),
    localImporter: service('importer'),
    authorizeFolder: operation('folders', 'authorize'),
    localProjectFolders: service('folders'),
  });
  // This page is the trusted one, while origins are judged by the app's real rule.
  const host = { trusted: () => window.page, trustedOrigin: isTrustedOrigin };
  registerIpc({ shell, host, log: () => {} }, handlers);
  return { page: window.page, done };
}

// The row of app:setLanguage switches to English, and the language outlives the test. Set back,
// the texts of later channels do not depend on the order of the tests.
afterEach(() => setMainLang('zh'));

it.each(IPC_INVOKE_CHANNELS)(
  '%s refuses strangers and wrong shapes, and answers a right call',
  async (channel) => {
    // The defaults stand in for undefined alone: a row with null for its answer really expects
    // nothing.
    const { arg, does = [], answers = 'done' } = rightCalls[channel];
    // A channel without an argument is called with none, not with an explicit undefined.
    const args = arg === undefined ? [] : [arg];
    const { page, done } = await startHost();

    // The frame belongs to another origin. Although its call comes through the trusted page, it
    // must be refused.
    const stranger = fakeFrame('https://80-a.previews.test/', page.mainFrame);
    await expect(page.invokeFrom(stranger, channel, ...args)).rejects.toThrow(
      `IPC 来源不可信：${channel}`,
    );
    // One unknown key makes the argument wrong. For a channel that takes none, the spread adds
    // nothing and { extra: true } alone is sent.
    await expect(page.invoke(channel, { ...arg, extra: true })).rejects.toThrow(
      `IPC 参数不合法（${channel}）：`,
    );
    // Both refusals must come before the handler, so no operation may have been noted yet.
    expect(done).toEqual([]);

    // A handler that returns nothing gives undefined, which is turned into null here to match the
    // table.
    expect((await page.invoke(channel, ...args)) ?? null).toEqual(answers);
    // Compares the whole list: a missing, additional or reordered operation fails the test.
    expect(done).toEqual(does);
  },
);
