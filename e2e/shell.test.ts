/*
 * Tests the browser shell from both its sides, against one app process, one local service and one
 * temporary folder that are made once for nearly all tests. `app.run` carries a function into the
 * app's process, where it gets the window, the shell and `control` for speaking to a page by the
 * DevTools protocol; `app.evaluate` runs source text in a page, chosen by its address and by
 * default the interface. Many tests combine the two: they start waiting on one side and act on the
 * other. The window is shared, so what one test leaves behind meets the next.
 */
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import type { View } from '@qd/shell/window.ts';
import { KEEP, KEPT } from './shell-app/draft.ts';
import { refusingBrowser } from './shell-app/refusingBrowser.ts';
import { type ShellApp, startShellApp } from './shell-app/start.ts';

// Everything here drives a real browser from a process of its own, as the host does.

let folder: string;
let service: http.Server;
let serviceUrl: string;
let app: ShellApp;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-shell-'));
  service = http.createServer(answer);
  // Answers with the origin it was connected under, so that a page can tell which one the host has
  // set.
  new WebSocketServer({ server: service }).on('connection', (socket, { headers }) => {
    socket.on('message', (text: Buffer) => socket.send(`${headers.origin} ${text.toString()}`));
  });
  // Port 0 lets the system choose a free one, which is why `serviceUrl` can only be built after
  // listening has begun.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  serviceUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  app = await startShellApp({ userData: path.join(folder, 'main'), service: serviceUrl });
});

afterAll(async () => {
  // The app goes first, since its browser still uses the folder and holds connections. Those that
  // remain have to be cut, as `close` alone waits for an answer like `/endless` that never
  // finishes.
  await app.stop();
  service.closeAllConnections();
  service.close();
  await rm(folder, { recursive: true, force: true });
});

/** The service, and the outside world. */
function answer(request: http.IncomingMessage, response: http.ServerResponse): void {
  const { pathname, searchParams } = new URL(request.url ?? '/', serviceUrl);
  if (pathname === '/page') {
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.end(searchParams.get('html') ?? '<title>Outside</title><textarea></textarea>');
  } else if (pathname === '/worker.js') {
    response.setHeader('content-type', 'text/javascript').end(WORKER);
  } else if (pathname === '/redirect') {
    response.writeHead(302, { location: searchParams.get('to') ?? '/' }).end();
  } else if (pathname === '/endless') {
    // Never ended from here. The response closes when the other side gives up, and the server
    // object passes that on as an event of its own.
    response.write('The beginning');
    response.on('close', () => service.emit('given-up'));
  } else {
    response.setHeader('content-type', 'application/json');
    response.end(JSON.stringify({ path: request.url, origin: request.headers.origin ?? null }));
  }
}

/** Says hello to its page, whatever kind of worker it is. */
const WORKER = `
  const hello = (port) => port.postMessage('hello');
  onconnect = ({ ports: [port] }) => hello(port);
  oninstall = () => skipWaiting();
  onactivate = (event) => event.waitUntil(clients.claim());
  onmessage = ({ source }) => source && hello(source);
  if ('DedicatedWorkerGlobalScope' in globalThis) {
    if (name === 'inner') hello(globalThis);
    else new Worker(location.href, { name: 'inner' }).onmessage = () => hello(globalThis);
  }
`;

/**
 * The page is carried in its own address, so each text has a distinct one by which `evaluate` and
 * `control` can find it.
 */
function outside(html: string): string {
  return `${serviceUrl}/page?html=${encodeURIComponent(html)}`;
}

/** What a page reaches of the app. */
const REACH = `(async () => {
  const reached = ['host', 'shellSend', 'shellLink'].filter((name) => name in window);
  for (const address of ['https://bundle.invalid/index.html', 'https://bundle.invalid/api/x']) {
    for (const mode of ['cors', 'no-cors']) {
      await fetch(address, { mode }).then(() => reached.push(mode + ' ' + address), () => {});
    }
  }
  return reached;
})()`;

describe('the window’s page', () => {
  it('has no way back to what the window shows before it', async () => {
    await vi.waitFor(async () => expect(await app.evaluate('history.length')).toBe(1));
  });

  it('calls the host with plain data and bytes, and hears failures as their message alone', async () => {
    // Taken apart within the page, because neither `undefined` nor a `Uint8Array` has a form of
    // its own in JSON.
    expect(
      await app.evaluate(`host.invoke('echo', null, undefined, new Uint8Array([1, 255]), { a: [1] })
        .then(([none, nothing, bytes, data]) =>
          [none, nothing === undefined, bytes instanceof Uint8Array && [...bytes], data])`),
    ).toEqual([null, true, [1, 255], { a: [1] }]);
    expect(await app.evaluate(`host.invoke('fail').catch((error) => error.message)`)).toBe(
      'CANCELLED: 已取消',
    );
  });

  it('hears events in the order sent', async () => {
    await app.evaluate(`{
      const heard = (window.heard = []);
      host.on('count', (n) => heard.push(n));
    }`);
    await app.run(({ window }) => {
      for (let n = 0; n < 50; n += 1) window.page.send('count', n);
    });
    await vi.waitFor(async () => expect(await app.evaluate('heard.length')).toBe(50));
    expect(await app.evaluate('heard.every((n, index) => n === index)')).toBe(true);
  });

  it('gets the service’s answers, and sends it bodies, by way of the host', async () => {
    // The service reports what reached it: the path without `/api` and the query, and no origin,
    // because the host removes that header.
    expect(await app.evaluate(`fetch('/api/v1/x?y=1').then((answer) => answer.json())`)).toEqual({
      path: '/v1/x',
      origin: null,
    });
  });

  it('ends an answer that still arrives when the page gives it up', async () => {
    // Listened for before the request is made, since `once` doesn't see an event that is already
    // past.
    const isGivenUp = once(service, 'given-up');
    await app.evaluate(`{
      const giveUp = new AbortController();
      fetch('/api/endless', { signal: giveUp.signal }).catch(() => {});
      setTimeout(() => giveUp.abort(), 1_000);
    }`);
    await isGivenUp;
  });

  it('opens sockets that reach the service under the origin the host gives them', async () => {
    const address = serviceUrl.replace('http', 'ws');
    expect(
      await app.evaluate(`new Promise((resolve, reject) => {
        const socket = new WebSocket('${address}/v1/ws');
        socket.onopen = () => socket.send('hello');
        socket.onmessage = ({ data }) => resolve([socket.url, data]);
        socket.onerror = reject;
      })`),
    ).toEqual([`${address}/v1/ws`, `${serviceUrl} hello`]);
  });
});

/** Shows a view of an address and gives the way out of it. */
async function openView(url: string): Promise<() => Promise<void>> {
  // The function runs in the app's process and can't see variables of the test, so the address
  // goes along as an argument. The listener is there before `load`, and the view stays in `notes`
  // for the functions that close or steer it later.
  await app.run(({ window, notes }, address: string) => {
    const view = window.addView({ partition: 'qd-preview' });
    const loaded = new Promise<void>((resolve) => view.page.on('load-finished', resolve));
    view.setBounds({ x: 100, y: 50, width: 400, height: 300 });
    view.setVisible(true);
    view.page.load(address);
    notes.view = view;
    return loaded;
  }, url);
  return () => app.run(({ notes }) => (notes.view as View).destroy());
}

/** The same in a frame of the interface. */
async function openFrame(url: string): Promise<() => Promise<unknown>> {
  await app.evaluate(`new Promise((resolve) => {
    const frame = document.createElement('iframe');
    frame.onload = resolve;
    frame.src = ${JSON.stringify(url)};
    document.body.append(frame);
  })`);
  return () => app.evaluate(`document.querySelector('iframe').remove()`);
}

// Each `start` is source text that is pasted into the page's script and has to yield something
// with `onmessage`. For the service worker `postMessage` returns `undefined`, so `??` goes on to
// `navigator.serviceWorker`, where the reply arrives.
it.each([
  { what: 'a worker within a worker', start: `new Worker('/worker.js')` },
  { what: 'a shared worker', start: `new SharedWorker('/worker.js').port` },
  {
    what: 'a service worker',
    start: `(await navigator.serviceWorker.register('/worker.js'), await navigator.serviceWorker.ready)
      .active.postMessage('?') ?? navigator.serviceWorker`,
  },
])('lets a site run $what', async ({ start }) => {
  const url = outside('<title>Works</title>');
  const closeView = await openView(url);
  // A worker that never answers gives `silence` after 30 seconds, a plainer failure than a promise
  // that hangs.
  const hello = `(async () => {
    const worker = ${start};
    return new Promise((resolve) => {
      worker.onmessage = ({ data }) => resolve(data);
      setTimeout(resolve, 30_000, 'silence');
    });
  })()`;
  expect(await app.evaluate(hello, url)).toBe('hello');
  await closeView();
});

describe('a hostile page reaches neither the host nor the private origin', () => {
  it.each([
    ['in a preview view', '<title>Hostile</title>'],
    ['with a frame in its view', '<iframe sandbox="allow-scripts" srcdoc="x"></iframe>'],
  ])('%s', async (_, html) => {
    const url = outside(html);
    const closeView = await openView(url);
    // Empty means that none of the three names exists in the page and all four fetches failed. The
    // `no-cors` ones weigh most: they would succeed with any answer at all, even one the page may
    // not read.
    expect(await app.evaluate(REACH, url)).toEqual([]);
    await closeView();
  });

  it('in a frame of the interface', async () => {
    const url = outside('<title>Framed</title>');
    const closeFrame = await openFrame(url);
    expect(await app.evaluate(REACH, url)).toEqual([]);
    await closeFrame();
  });

  it('in the window itself, after a navigation that the host let pass', async () => {
    const url = outside('<title>Elsewhere</title>');
    const loaded = () =>
      app.run(
        ({ window }) =>
          new Promise<string>((resolve) => {
            const stop = window.page.on('load-finished', () => {
              stop();
              resolve(window.page.url);
            });
          }),
      );
    // Asked for before the navigation starts, or its end could be missed.
    const left = loaded();
    await app.evaluate(`location.href = ${JSON.stringify(url)}; 0`);
    expect(await left).toBe(url);
    expect(await app.evaluate(REACH, url)).toEqual([]);

    const back = loaded();
    await app.run(({ window }) => window.page.load('app://bundle/index.html'));
    expect(await back).toBe('app://bundle/index.html');
    // The bridge is back with the app's own page, so the detour hasn't cut the window off for
    // good.
    expect(await app.evaluate(`host.invoke('echo', 1)`)).toEqual([1]);
  });

  it.each(['https://bundle.invalid/index.html', 'https://bundle.invalid/api/x'])(
    'by going or redirecting to %s',
    async (target) => {
      const closeView = await openView(outside('<title>Start</title>'));
      const tried = await app.run(
        async ({ notes, control }, addresses: string[]) => {
          const { page } = notes.view as View;
          const urls: string[] = [];
          for (const address of addresses) {
            const failed = new Promise<void>((resolve) => {
              // Each listener removes itself, so a failure counts for the address that was tried
              // and not for the next.
              const stop = page.on('load-failed', () => {
                stop();
                resolve();
              });
            });
            // Found by address again in every round, which works because a failed navigation
            // leaves the page where it was.
            const session = await control(page.url);
            await session.send('Runtime.evaluate', { expression: `location.href = '${address}'` });
            await failed;
            urls.push(page.url);
          }
          return urls;
        },
        [target, `${serviceUrl}/redirect?to=${target}`],
      );
      const start = outside('<title>Start</title>');
      // One entry for going there directly and one for the service's redirect, where the browser
      // learns the target only on the way.
      expect(tried).toEqual([start, start]);
      await closeView();
    },
  );
});

it('forgets what a preview has stored when its partition is cleared', async () => {
  const url = outside('<title>Storing</title>');
  const stored = '[document.cookie, localStorage.length]';
  const closeView = await openView(url);
  expect(await app.evaluate(`document.cookie = 'a=1'; localStorage.b = 2; ${stored}`, url)).toEqual(
    ['a=1', 1],
  );
  // The view goes before its partition is cleared, so that no page is left to store anything anew.
  await closeView();
  await app.run(({ shell }) => shell.partition('qd-preview').clear());

  // The same address again, since another origin would be empty in any case.
  const closeNext = await openView(url);
  expect(await app.evaluate(stored, url)).toEqual(['', 0]);
  await closeNext();
});

describe('the window', () => {
  /** Presses a button of the box above all pages. */
  const press = (label: string) =>
    vi.waitFor(async () => {
      // Tried again until it works: while the box isn't there, `find` gives `undefined` and the
      // click throws.
      await app.evaluate(
        `[...document.querySelectorAll('dialog button')]
          .find(({ textContent }) => textContent === ${JSON.stringify(label)}).click()`,
        'isolated-app://',
      );
    });

  it('asks in a box that no page can reach', async () => {
    // Not awaited yet, as the answer only comes with the press. It is the button's place in the
    // list, 0 for `Quit`.
    const pressed = app.run(({ window }) =>
      window.ask({
        kind: 'warning',
        message: 'Quit?',
        buttons: ['Quit', 'Cancel'],
        defaultButton: 1,
        cancelButton: 1,
      }),
    );
    await press('Quit');
    expect(await pressed).toBe(0);
  });

  it('takes no press that was meant for the page below its box', async () => {
    // Runs in the app's process in one go, as the test has to hold the box's page before the box
    // appears in it.
    const outcome = await app.run(async ({ window, control }) => {
      const session = await control('isolated-app:');
      const evaluate = async (expression: string) =>
        (
          await session.send('Runtime.evaluate', {
            expression,
            awaitPromise: true,
            returnByValue: true,
          })
        ).result.value;
      const setClock = (ms: number) => evaluate(`performance.now = () => ${ms}`);
      const isAsking = async () =>
        (await evaluate(`document.querySelector('dialog') !== null`)) as boolean;

      // Stops the clock of the box's page at 0 before the box appears, so the first click comes
      // after no time at all, however slow the machine is.
      await setClock(0);
      const asked = window.ask({
        kind: 'warning',
        message: 'Allow?',
        buttons: ['Allow', 'Cancel'],
        defaultButton: 1,
        cancelButton: 1,
      });
      for (let isThere = false; !isThere;) isThere = await isAsking();
      // The browser leads the pointer to what is painted.
      await evaluate(
        `new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))`,
      );
      // Last in the dialog, yet first in the list: the final 0 stands for `Allow`.
      const { x, y } = (await evaluate(
        `document.querySelector('dialog button:last-child').getBoundingClientRect().toJSON()`,
      )) as DOMRect;
      const click = async () => {
        for (const type of ['mousePressed', 'mouseReleased'] as const) {
          const press = { type, x: x + 5, y: y + 5, button: 'left', clickCount: 1 } as const;
          await session.send('Input.dispatchMouseEvent', press);
        }
      };
      await click();
      // The click at 0 is ignored and the box still asks; the same click at 1000 is taken.
      const isStillAsking = await isAsking();
      await setClock(1000);
      await click();
      const pressed = await asked;
      // Removes the replacement, which uncovers the browser's own `performance.now` for the later
      // tests.
      await evaluate('delete performance.now');
      return [isStillAsking, pressed];
    });
    expect(outcome).toEqual([true, 0]);
  });

  it.runIf(process.platform === 'linux')('says what picking a folder means, first', async () => {
    const picked = app.run(({ window }) =>
      window.pickFolder({ title: 'Pick', message: 'Agents work in it.', buttonLabel: 'Go on' }),
    );
    // The box brings a `Cancel` of its own. Pressed there, the choice ends with `null` before any
    // folder is picked.
    await press('Cancel');
    expect(await picked).toBeNull();
  });

  it('lets the host refuse to close', async () => {
    const asked = await app.run(async ({ window, control }) => {
      const refused = new Promise<boolean>((resolve) => {
        const stop = window.on('close', (event) => {
          event.prevent();
          // Refuses just once, so that the window can be closed later.
          stop();
          resolve(window.destroyed);
        });
      });
      // As the title bar's button does.
      await (await control('isolated-app:')).send('Page.close');
      return refused;
    });
    expect(asked).toBe(false);
    expect(await app.evaluate(`host.invoke('echo', 'still here')`)).toEqual(['still here']);
  });

  it('tells of its state', async () => {
    const events = await app.run(async ({ window }) => {
      const heard: string[] = [];
      const until = (type: 'maximize' | 'unmaximize' | 'enter-full-screen' | 'leave-full-screen') =>
        new Promise<void>((resolve) => {
          const stop = window.on(type, () => {
            heard.push(type);
            stop();
            resolve();
          });
        });
      window.maximize();
      await until('maximize');
      window.setFullScreen(true);
      await until('enter-full-screen');
      window.setFullScreen(false);
      await until('leave-full-screen');
      return heard;
    });
    expect(events).toEqual(['maximize', 'enter-full-screen', 'leave-full-screen']);
  });

  it('lets its page know that nobody sees it, and work on at full speed', async () => {
    // Twenty ticks of 50 ms take about a second. A browser that slows hidden pages down to one
    // tick a second would need about twenty, well over the limit of ten.
    const look = `new Promise((resolve) => {
      const startMs = performance.now();
      let ticks = 0;
      const timer = setInterval(() => {
        ticks += 1;
        if (ticks < 20) return;
        clearInterval(timer);
        resolve([document.visibilityState, performance.now() - startMs < 10_000]);
      }, 50);
    })`;
    const expectLook = (state: string) =>
      vi.waitFor(async () => expect(await app.evaluate(look)).toEqual([state, true]));
    await app.run(({ window }) => window.hide());
    await expectLook('hidden');
    await app.run(({ window }) => window.show());
    await expectLook('visible');
  });

  it('knows a paste of the user from one that a script plays', async () => {
    const pastes = await app.run(async ({ window, control }) => {
      let count = 0;
      const pasted = new Promise<void>((resolve) => {
        window.page.on('paste', () => {
          count += 1;
          resolve();
        });
      });
      const page = await control('https://bundle.invalid/');
      await page.send('Runtime.evaluate', {
        expression: `{
          const field = document.querySelector('textarea');
          field.focus();
          field.dispatchEvent(new ClipboardEvent('paste', { bubbles: true }));
          document.execCommand('paste');
        }`,
      });
      // Input events of the protocol need the editing command named along with the key;
      // `modifiers: 2` is Ctrl.
      const key = { key: 'v', code: 'KeyV', modifiers: 2, commands: ['paste'] };
      await page.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
      // The script's two attempts came earlier, so had they been counted, there would be more than
      // one by now.
      await pasted;
      return count;
    });
    expect(pastes).toBe(1);
  });

  it('asks whether a page with something to lose may go, and no other', async () => {
    const mayUnload = () =>
      app.run(async ({ window }) => {
        const asked: string[] = [];
        window.page.onUnsaved(async () => {
          asked.push('asked');
          return false;
        });
        // Evaluated from left to right: the first spread comes before the question and is empty,
        // the second after it. A page that objects gives `[false, 'asked']`, one that doesn't
        // gives `[true]`.
        return [...asked, await window.page.mayUnload(), ...asked];
      });
    await app.evaluate(`onbeforeunload = (event) => event.preventDefault(), 0`);
    expect(await mayUnload()).toEqual([false, 'asked']);
    await app.evaluate(`onbeforeunload = null`);
    expect(await mayUnload()).toEqual([true]);
  });

  it('goes back and forth by keys and mouse, and leaves the zoom to the browser', async () => {
    const visited = await app.run(async ({ control }) => {
      const page = await control('https://bundle.invalid/');
      const evaluate = async (expression: string) =>
        (await page.send('Runtime.evaluate', { expression, returnByValue: true })).result.value;
      // Adds a history entry to go back from, and puts the focus in a text field, where arrow keys
      // have work of their own.
      await evaluate(`location.hash = 'there', document.querySelector('textarea').focus()`);
      const places: unknown[] = [];
      async function move(act: () => Promise<unknown>): Promise<void> {
        // Set up before acting, so the wait can't miss its event. The event is only sent once
        // `Page.enable` has been called, which happens before the first move.
        const moved = new Promise((done) => page.on('Page.navigatedWithinDocument', done));
        await act();
        await moved;
        places.push(await evaluate('location.hash'));
      }
      await page.send('Page.enable');
      const alt = { type: 'keyDown', modifiers: 1 } as const;
      for (const code of ['ArrowLeft', 'ArrowRight']) {
        await move(() => page.send('Input.dispatchKeyEvent', { ...alt, code, key: code }));
      }
      for (const button of ['back', 'forward'] as const) {
        const press = { x: 5, y: 5, button, clickCount: 1 };
        await move(async () => {
          await page.send('Input.dispatchMouseEvent', { ...press, type: 'mousePressed' });
          await page.send('Input.dispatchMouseEvent', { ...press, type: 'mouseReleased' });
        });
      }

      // `defaultPrevented` is read in a timeout, after the other listeners have had the event.
      // Only `p` ends up in `dead`; the zoom keys have to stay untouched for the browser to act on
      // them.
      await evaluate(`{
        window.dead = [];
        addEventListener('keydown', (event) => {
          const { key } = event;
          setTimeout(() => event.defaultPrevented && dead.push(key));
        });
      }`);
      for (const key of ['+', '-', '0', 'p']) {
        await page.send('Input.dispatchKeyEvent', { type: 'keyDown', modifiers: 2, key });
      }
      await evaluate('history.back()');
      return [...places, await evaluate('dead')];
    });
    expect(visited).toEqual(['', '#there', '', '#there', ['p']]);
  });

  it.each(['view', 'frame', 'frame within a frame'])(
    'takes the keys that a site in a %s leaves',
    async (place) => {
      const site = outside(
        '<script>onkeydown = (event) => void (event.key === "b" && event.preventDefault())</script>',
      );
      // Without margin and borders the click at 5, 5 lands in the inner site, even though it is
      // sent to the page around it.
      const around = `<body style="margin: 0"><iframe style="border: 0" src="${site}"></iframe>`;
      const url = place === 'frame within a frame' ? outside(around) : site;
      const close = place === 'view' ? await openView(url) : await openFrame(url);
      const heard = await app.run(async ({ control }, address: string) => {
        const [page, site] = [await control('https://bundle.invalid/'), await control(address)];
        const press = { x: 5, y: 5, button: 'left', clickCount: 1 } as const;
        await site.send('Input.dispatchMouseEvent', { ...press, type: 'mousePressed' });
        // Not awaited yet, since it ends with the keys below. Resolving on `focus` also checks
        // that a key which the interface takes, here `k`, brings the focus over from the site.
        const answer = page.send('Runtime.evaluate', {
          expression: `new Promise((resolve) => {
          const heard = [];
          onkeydown = (event) => {
            heard.push(event.key);
            if (event.key !== 'k') return;
            event.preventDefault();
            onfocus = () => resolve(heard);
          };
        })`,
          awaitPromise: true,
          returnByValue: true,
        });
        for (const key of ['b', 'c', 'p', 'w', 'k']) {
          await site.send('Input.dispatchKeyEvent', {
            type: 'keyDown',
            modifiers: 2,
            key,
            code: `Key${key.toUpperCase()}`,
          });
        }
        return (await answer).result.value;
      }, url);
      // `b` is missing because the site prevented it. The site leaves `c` alone, yet that one
      // isn't passed on either.
      expect(heard).toEqual(['p', 'w', 'k']);
      await close();
    },
  );

  it('hands requests for new windows to the host and opens none', async () => {
    const asked = app.run(
      ({ window }) =>
        new Promise((resolve) => {
          window.page.onWindowOpen(resolve);
        }),
    );
    await app.evaluate(`open('https://example.com/'), 0`);
    expect(await asked).toEqual({
      url: 'https://example.com/',
      referrer: 'app://bundle/index.html',
    });
  });

  it('gives the path of a picked file, and none for one made in memory', async () => {
    const file = path.join(folder, 'picked.txt');
    await writeFile(file, 'x');
    await app.evaluate(`{
      const input = document.createElement('input');
      input.type = 'file';
      document.body.append(input);
    }`);
    await app.run(async ({ control }, picked: string) => {
      const session = await control('https://bundle.invalid/');
      // Without `returnByValue` the protocol answers with a handle to the element, whose
      // `objectId` is what setting its files asks for.
      const { result } = await session.send('Runtime.evaluate', {
        expression: `document.querySelector('input')`,
      });
      await session.send('DOM.setFileInputFiles', { files: [picked], objectId: result.objectId });
    }, file);
    expect(
      await app.evaluate(`Promise.all([
        host.pathForFile(document.querySelector('input').files[0]),
        host.pathForFile(new File(['x'], 'memory.txt')),
      ])`),
    ).toEqual([file, '']);
  });
});

describe('Chinese typed by composition', () => {
  it.each([
    ['the interface', false],
    ['a preview view', true],
  ])('reaches %s, and Enter meanwhile sends nothing', async (_, isView) => {
    const url = isView ? outside('<textarea></textarea>') : 'https://bundle.invalid/';
    const closeView = isView ? await openView(url) : async () => {};
    const heard = await app.run(async ({ control }, address: string) => {
      const page = await control(address);
      const evaluate = async (expression: string) =>
        (await page.send('Runtime.evaluate', { expression, returnByValue: true })).result.value;
      // Emptied first, because the interface's page and its field are shared with other tests.
      await evaluate(`{
        window.heard = [];
        const field = document.querySelector('textarea');
        field.value = '';
        field.onkeydown = ({ key, isComposing, keyCode }) => heard.push([key, isComposing, keyCode]);
      }`);
      const [x, y] = (await evaluate(`{
        const { x, y } = document.querySelector('textarea').getBoundingClientRect();
        [x + 5, y + 5];
      }`)) as [number, number];
      for (const type of ['mousePressed', 'mouseReleased'] as const) {
        await page.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 });
      }
      await page.send('Input.imeSetComposition', {
        text: 'ni hao',
        selectionStart: 6,
        selectionEnd: 6,
      });
      // What a page sees of Enter while an input method is at work: the key is `Process` and 229
      // its code, with `isComposing` set. A handler that looks for the key `Enter` therefore stays
      // quiet.
      await page.send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        key: 'Process',
        code: 'Enter',
        windowsVirtualKeyCode: 229,
      });
      // Ends the composition: the final text takes the place of `ni hao` instead of following it.
      await page.send('Input.insertText', { text: '你好' });
      return evaluate(`[document.querySelector('textarea').value, heard]`);
    }, url);
    expect(heard).toEqual(['你好', [['Process', true, 229]]]);
    await closeView();
  });
});

it('starts once a folder; later starts hand over their arguments and end', async () => {
  // The running app listens before the second start, whose arguments would otherwise arrive
  // unheard.
  const arrived = app.run(
    ({ shell }) =>
      new Promise<readonly string[]>((resolve) => shell.app.on('second-instance', resolve)),
  );
  // The same folder as the shared app, so the lock is refused. `deep:link` takes the service's
  // place among the arguments and is never used as an address.
  const second = await startShellApp({
    userData: path.join(folder, 'main'),
    service: 'deep:link',
  });
  expect(await second.exited).toBe(0);
  expect(await arrived).toContain('deep:link');
});

it('shows the interface alone, and stays with that, where the browser refuses its own page', async () => {
  const options = { userData: path.join(folder, 'plain'), service: serviceUrl };
  const plain = await startShellApp({ ...options, env: await refusingBrowser(folder) });
  // The shell finds out by itself that preview views are unavailable; the interface, the bridge
  // and the service have to work nonetheless.
  expect(await plain.run(({ shell }) => shell.features.previewViews)).toBe(false);
  expect(await plain.evaluate(`host.invoke('echo', 1)`)).toEqual([1]);
  const answer = await plain.evaluate(`fetch('/api/v1/x').then((answer) => answer.json())`);
  expect(answer).toEqual({ path: '/v1/x', origin: null });
  const takenBack = await plain.run(({ window }) => {
    const user = new AbortController();
    // Before its box is there.
    setTimeout(() => user.abort());
    return window.ask({
      kind: 'question',
      message: 'Allow?',
      buttons: ['Yes', 'No'],
      defaultButton: 0,
      cancelButton: 1,
      signal: user.signal,
    });
  });
  // A question that is taken back counts as cancelled: 1 is the place of `cancelButton`.
  expect(takenBack).toBe(1);
  await plain.evaluate(KEEP);
  await plain.run(({ shell }) => shell.app.quit());
  // The next start needs the folder, which this process holds until it has ended.
  expect(await plain.exited).toBe(0);

  // Started without the refusing browser, and yet still without preview views: as the two starts
  // share only the folder, that has to carry the choice. The draft shows that the interface finds
  // its storage again.
  const again = await startShellApp(options);
  expect(await again.run(({ shell }) => shell.features.previewViews)).toBe(false);
  expect(await again.evaluate(KEPT)).toBe('kept');
  await again.stop();
});
