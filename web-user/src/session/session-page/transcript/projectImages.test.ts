/*
 * Runs the resolver from projectImages.ts against a stubbed api that records each path it is asked
 * for. The tests cover the shared request per path, the refusal of partial or unlisted content,
 * and the limit on kept pictures.
 */
import type { ProjectFileContent } from '@qd/contracts/projectFiles.ts';
import { expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { createImageResolver } from './projectImages.ts';

const PNG: ProjectFileContent = { mime: 'image/png', content_base64: 'aGk=' };
const folder = { sessionId: 's1', projectId: 'p1', workdir: '/data/projects/app' };

function createImages(answer: (path: string) => ProjectFileContent) {
  const call = vi.fn(async (_operation: string, { path }: { path: string }) => answer(path));
  const resolve = createImageResolver({ call } as unknown as AppServices['api'], folder);
  return { resolve, asked: () => call.mock.calls.map(([, { path }]) => path) };
}

it('asks for a picture once, however it is written', async () => {
  const { resolve, asked } = createImages(() => PNG);
  const first = resolve('docs/a.png');
  // Both spellings come down to docs/a.png, so the second call gets the very promise that is still
  // pending.
  expect(resolve('./docs/a.png')).toBe(first);
  expect(await first).toBe('data:image/png;base64,aGk=');
  // Once loaded, the entry holds the URL itself, so this call returns a plain string without a
  // promise.
  expect(resolve('/data/projects/app/docs/a.png')).toBe('data:image/png;base64,aGk=');
  expect([resolve('../a.png'), asked()]).toEqual([null, ['docs/a.png']]);
});

it('shows no part of a picture and nothing that could run, and asks again after a failure', async () => {
  const answers: ProjectFileContent[] = [
    { ...PNG, truncated: true },
    { ...PNG, mime: 'image/svg+xml' },
    PNG,
  ];
  const { resolve } = createImages(() => answers.shift()!);
  // The calls must run one after another: each null removes its entry before the next call, which
  // therefore asks again.
  const shown = [await resolve('a.png'), await resolve('a.png'), await resolve('a.png')];
  expect(shown).toEqual([null, null, 'data:image/png;base64,aGk=']);
});

it('lets go of the oldest pictures', async () => {
  const { resolve, asked } = createImages(() => PNG);
  // These are 25 pictures for 24 places, so storing 24.png drops 0.png. Then 1.png is still kept
  // and 0.png is asked for again: 25 + 1 = 26.
  for (let index = 0; index <= 24; index += 1) await resolve(`${index}.png`);
  await resolve('1.png');
  await resolve('0.png');
  expect(asked().length).toBe(26);
});
