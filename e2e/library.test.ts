import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeHome } from '../apps/cloud-helper/src/testing/startProgram.ts';
import { openApp } from './desktop-app/openApp.ts';

it('shares a skill of this computer, each step after the user’s word', async () => {
  const { home } = await makeHome();
  const skill = path.join(home, '.claude/skills/brewing');
  await mkdir(skill, { recursive: true });
  await writeFile(path.join(skill, 'SKILL.md'), '---\nname: brewing\n---\nHot.');
  const service = await startLocalService({ log: () => {}, pace: 0 });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { evaluate, press, pressInPage, request } = await openApp(service, home);
  const click = (element: string) => vi.waitFor(() => evaluate(`${element}.click()`));
  const see = (text: string) =>
    vi.waitFor(async () => expect(await evaluate('document.body.innerText')).toContain(text));

  // The computer is one of the workspace's machines once its program is signed in.
  await vi.waitFor(async () => {
    expect(await request('devices.local')).toMatchObject({ deviceId: expect.any(String) });
  });
  await evaluate(`location.hash = '#/settings/library'`);
  await see('Installed in cloud');
  await click(`document.querySelector('.lb-bar .qd-btn--primary')`);
  await pressInPage('Scan device');
  await press('Turn on sync');
  await see('Found 1 item');
  await click(`document.querySelector('dialog input[type=checkbox]')`);
  await pressInPage('Sync selected');
  await press('Sync');
  await press('Share');
  await see('Synced 1 item');
  expect((await client.call('plugin.ListPlugins')).items.at(-1)).toMatchObject({
    ...{ kind: 'skill', name: 'brewing', enabled: true, source: 'promoted' },
  });
});
