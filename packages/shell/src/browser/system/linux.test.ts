/*
 * Runs the Linux platform against a simulated desktop on a message bus of its own, and against
 * shell scripts that stand in for the desktop's tools. One desktop, one temporary folder and one
 * platform serve all the tests, so notifications, stubbed variables and bus names can carry over
 * from one test to the next. The tests play the desktop's side: they click, answer portal calls
 * and read the tray icon over the bus.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { crc32, deflateSync } from 'node:zlib';
import dbus from 'dbus-next';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { hasMessageBus, type LinuxDesktop, startLinuxDesktop } from '../../testing/linuxDesktop.ts';
import { startLinux } from './linux.ts';
import type { Platform } from './platform.ts';

describe.skipIf(!hasMessageBus())('on a Linux desktop', () => {
  let desktop: LinuxDesktop;
  let folder: string;
  let platform: Platform;

  beforeAll(async () => {
    folder = mkdtempSync(path.join(tmpdir(), 'qd-linux-'));
    desktop = await startLinuxDesktop();
    // Before `startLinux`, which connects to the bus once and keeps that connection.
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.address);
    platform = await startLinux({
      appId: 'example.test',
      name: () => 'Test',
      icon: path.join(folder, 'icon.png'),
      command: ['/opt/test'],
      windowClass: 'test',
      evaluate: async () => null,
    });
  });
  afterAll(() => {
    desktop.close();
    rmSync(folder, { recursive: true });
  });

  function program(name: string, script: string): void {
    // The mode makes the script executable, so that it can be started by name through PATH.
    writeFileSync(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o700 });
  }

  it('shows notifications, plain text as it is, and hears the click', async () => {
    expect(await platform.notifications.supported).toBe(true);
    const note = platform.notifications.create({ title: '完成', body: 'a < b & c' });
    const clicked = vi.fn();
    note.on('click', clicked);
    // Listens before `show()`, so that the event can't be missed.
    const shown = new Promise<void>((resolve) => note.on('show', resolve));
    note.show();
    await shown;
    // The body arrives escaped, because the service reads it as markup; the title goes out as
    // given. The number 1 holds only while this is the desktop's first notification.
    expect(desktop.shown).toEqual([{ id: 1, title: '完成', body: 'a &lt; b &amp; c' }]);

    desktop.click(desktop.shown[0]!);
    await vi.waitFor(() => expect(clicked).toHaveBeenCalledOnce());
  });

  it('hears a click that it reads together with the notification’s number', async () => {
    const note = platform.notifications.create({ title: 'Quick' });
    const clicked = vi.fn();
    note.on('click', clicked);
    note.show();
    const isShown = () => desktop.shown.find(({ title }) => title === 'Quick');
    // Looks again after each turn of the event loop, to click as soon as the desktop has the
    // notification and before the app has handled the reply with its number.
    while (!isShown()) await new Promise(setImmediate);
    desktop.click(isShown()!);
    await new Promise(setImmediate);
    // Busy, while both arrive.
    const untilMs = performance.now() + 100;
    // Blocks the event loop, so that the reply and the click wait together and are read in one go.
    // The click must still find its notification, although the number is stored only once the
    // awaited call continues.
    while (performance.now() < untilMs);
    await vi.waitFor(() => expect(clicked).toHaveBeenCalledOnce());
  });

  it('opens links in the app’s browser where the desktop has none', async () => {
    const opened = path.join(folder, 'opened');
    program('xdg-open', 'exit 3');
    program('browser', `echo "$@" > ${opened}`);
    // Only the scripts above can be found now, not a real xdg-open of the machine.
    vi.stubEnv('PATH', folder);
    vi.stubEnv('CHROMIUM', path.join(folder, 'browser'));
    await platform.openExternal('https://example.test/sign-in');
    // The address comes last; flags for the sandbox may stand before it.
    expect(readFileSync(opened, 'utf8')).toMatch(/(^| )https:\/\/example\.test\/sign-in\n$/);
    // Other schemes have no fallback, so the error of the failed tool comes through: "xdg-open
    // ended with code 3."
    await expect(platform.openExternal('mailto:me@example.test')).rejects.toThrow('xdg-open');
  });

  it('never runs the tool twice at once that rewrites the user’s default programs', async () => {
    const runs = path.join(folder, 'runs');
    program('xdg-mime', `echo begin >> ${runs}; sleep 0.2; echo end >> ${runs}`);
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
    // Keeps the entry inside the temporary folder, away from the user's own programs.
    vi.stubEnv('XDG_DATA_HOME', folder);
    await Promise.all(['app', 'app-more'].map(platform.registerScheme));
    // Two runs at once would give "begin" twice in a row. Both schemes are noted before the first
    // write starts, so each of the two writes runs the tool for both.
    expect(readFileSync(runs, 'utf8')).toMatch(/^(begin\nend\n){2,}$/);
  });

  it('lets the user pick a folder in the desktop’s own dialog', async () => {
    desktop.bus.addMethodHandler((call: dbus.Message) => {
      if (call.member !== 'OpenFile') return false;
      const options = call.body[2] as Record<string, dbus.Variant>;
      const sender = call.sender.slice(1).replaceAll('.', '_');
      // The same path that `askPortal` works out beforehand: a sender `:1.5` becomes `1_5`,
      // followed by the token from the options.
      const request = `/org/freedesktop/portal/desktop/request/${sender}/${options.handle_token!.value}`;
      const isPicked = call.body[1] === '选择文件夹' && options.directory!.value === true;
      const uris = new dbus.Variant('as', ['file:///home/me/%E9%A1%B9%E7%9B%AE']);
      // The answer first, as a quick user's may come.
      const answer = isPicked ? [0, { uris }] : [1, {}];
      const portalRequest = 'org.freedesktop.portal.Request';
      desktop.bus.send(
        dbus.Message.newSignal(request, portalRequest, 'Response', 'ua{sv}', answer),
      );
      desktop.bus.send(dbus.Message.newMethodReturn(call, 'o', [request]));
      return true;
    });
    // From here on `hasOwner` finds a portal, and `pickFolder` no longer turns to zenity.
    await desktop.bus.requestName('org.freedesktop.portal.Desktop', 0);
    const explain = vi.fn(async () => true);
    expect(await platform.pickFolder({ title: '选择文件夹' }, explain)).toBe('/home/me/项目');
    expect(await platform.pickFolder({ title: 'Cancelled' }, explain)).toBeNull();
    // Neither call had both a title and a message, so there was nothing to explain.
    expect(explain).not.toHaveBeenCalled();

    // Its dialog has no place for what the choice means.
    const folder = { title: '选择文件夹', message: 'Agents run commands in it.' };
    expect(await platform.pickFolder(folder, explain)).toBe('/home/me/项目');
    explain.mockResolvedValue(false);
    // A refusal to the explanation counts as cancelling, and the dialog isn't opened.
    expect(await platform.pickFolder(folder, explain)).toBeNull();
  });

  it('has an icon with a menu among the desktop’s others', async () => {
    // Before `createTray`, which reads the file at once.
    writeFileSync(path.join(folder, 'icon.png'), onePixel([10, 20, 30, 128]));
    const opened = vi.fn();
    const quit = vi.fn();
    const tray = platform.createTray({
      icon: path.join(folder, 'icon.png'),
      tooltip: 'Test',
      onClick: opened,
      menu: [{ type: 'separator' }, { type: 'item', label: '退出', click: quit }],
    });
    await vi.waitFor(() => expect(tray.active).toBe(true));

    const item = await desktop.bus.getProxyObject(desktop.trayIcons[0]!, '/StatusNotifierItem');
    const properties = item.getInterface('org.freedesktop.DBus.Properties');
    const icon = await properties.Get!('org.kde.StatusNotifierItem', 'IconPixmap');
    // Alpha has moved to the front: 10, 20, 30, 128 in the file is 128, 10, 20, 30 here.
    expect(icon.value).toEqual([[1, 1, Buffer.from([128, 10, 20, 30])]]);
    await item.getInterface('org.kde.StatusNotifierItem').Activate!(0, 0);
    expect(opened).toHaveBeenCalledOnce();

    const menu = (await desktop.bus.getProxyObject(desktop.trayIcons[0]!, '/MenuBar')).getInterface(
      'com.canonical.dbusmenu',
    );
    const [, [, , children]] = await menu.GetLayout!(0, -1, []);
    // The separator is item 1 and the entry item 2. A child is a variant of id, properties and
    // children, so `value[1]` holds the properties and `value[0]` the id to click.
    expect(children[1].value[1].label.value).toBe('退出');
    await menu.Event!(children[1].value[0], 'clicked', new dbus.Variant('s', ''), 0);
    expect(quit).toHaveBeenCalledOnce();

    tray.remove();
    expect(tray.active).toBe(false);
  });
});

function onePixel(rgba: number[]): Buffer {
  const chunk = (name: string, data: Buffer): Buffer => {
    const body = Buffer.concat([Buffer.from(name), data]);
    // Holds length and checksum, which go before and after the body. The checksum covers the name
    // and the data, the length the data alone.
    const frame = Buffer.alloc(8);
    frame.writeUInt32BE(data.length, 0);
    frame.writeUInt32BE(crc32(body), 4);
    return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
  };
  const header = Buffer.from([0, 0, 0, 1, 0, 0, 0, 1, 8, 6, 0, 0, 0]);
  // The leading 0 names the row's filter: `unfilter` then adds nothing, and the four bytes come
  // out as they went in.
  const row = deflateSync(Buffer.from([0, ...rgba]));
  const signature = Buffer.from('89504e470d0a1a0a', 'hex');
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', row),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
