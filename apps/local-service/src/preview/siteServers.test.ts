/*
 * Runs real child processes to check two ends of a server's life: it dies with a service that is
 * killed, and a script that never listens gives back its output.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, it, vi } from 'vitest';
import { ownSitePort } from '../testing/ownSitePort.ts';
import { createSiteServers, isListening } from './siteServers.ts';

const launch = (script: string[]) => ({ projectId: 'p', sessionId: 's', folder: '/', script });
const TRIAL = [new URL('trialSite.ts', import.meta.url).pathname, 'redirect'];

it('ends the servers even when the service is killed', async () => {
  // The service gets a process of its own, since the test has to kill it without ending itself.
  const program = `
    import { createSiteServers } from '${new URL('siteServers.ts', import.meta.url).href}';
    const servers = createSiteServers({ onChange() {}, firstPort: ${ownSitePort()} });
    const { port } = await servers.start(${JSON.stringify(launch(TRIAL))});
    console.log(port);`;
  const service = spawn(process.execPath, ['--input-type=module', '-e', program]);
  const [text] = await once(service.stdout, 'data');
  const port = Number(text);
  expect(await isListening(port)).toBe(true);
  service.kill('SIGKILL');
  // SIGKILL leaves the service no chance to call `close`, so the server has to end without its
  // help, and that takes a moment.
  await vi.waitFor(async () => expect(await isListening(port)).toBe(false), 5_000);
});

it('gives back what a script has said that serves nothing', async () => {
  const onChange = vi.fn();
  const servers = createSiteServers({ onChange });
  const missing = await servers.start(launch(['no-such-script.js']));
  // No port was opened, so there is no change to report either.
  expect(missing).toEqual({ output: expect.stringContaining('Cannot find module') });
  expect(onChange).not.toHaveBeenCalled();
  servers.close();
});
