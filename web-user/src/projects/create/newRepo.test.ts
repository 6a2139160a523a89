import type { ProjectTemplate } from '@qd/contracts/project.ts';
import { ApiError, ZhEnError } from '@qd/core/api/errors.ts';
import type { ErrorCode } from '@qd/contracts/common.ts';
import { expect, it, vi } from 'vitest';
import { localFolderProjectRequest } from './localFolderProject.ts';
import { createRepoWithFreeName, numberedName, projectSlug } from './newRepo.ts';
import { usualTemplate } from './templates.ts';

it.each([
  [' My App!! ', 'my-app'],
  ['***', ''],
  ['茶 shop_2.0', 'shop_2.0'],
])('makes a repository name of %j', (name, slug) => {
  expect(projectSlug(name)).toBe(slug);
});

it('numbers names within the length that GitHub allows', () => {
  expect([numberedName('shop', 1), numberedName('shop', 2)]).toEqual(['shop', 'shop-2']);
  const long = `${'a'.repeat(95)}._-bc`;
  expect(numberedName(long, 12)).toBe(`${'a'.repeat(95)}-12`);
});

const refusal = (code: ErrorCode) => new ApiError(code, 'no', 400);

it('takes the first free name, and gives up after twenty', async () => {
  const create = vi.fn(async (name: string) => {
    if (name !== 'shop-3') throw refusal('CONFLICT');
    return { full_name: `tea/${name}`, owner: 'tea', name };
  });
  expect(await createRepoWithFreeName(create, 'shop')).toMatchObject({ name: 'shop-3' });

  create.mockReset().mockRejectedValue(refusal('CONFLICT'));
  await expect(createRepoWithFreeName(create, 'shop')).rejects.toThrow('该账号下已有同名仓库');
  expect(create).toHaveBeenCalledTimes(20);
});

it('says what a refusal means for a repository, and passes on any other failure', async () => {
  const failure = (error: Error) =>
    createRepoWithFreeName(() => Promise.reject(error), 'shop').catch((thrown: unknown) => thrown);
  expect(await failure(refusal('FORBIDDEN'))).toBeInstanceOf(ZhEnError);
  const other = refusal('INTERNAL');
  expect(await failure(other)).toBe(other);
});

it.each([
  {
    templates: [
      ['empty', 'Blank'],
      ['node_ts', 'Web'],
    ],
    usual: 'node_ts',
  },
  {
    templates: [
      ['py', 'Python'],
      ['t7', ' Node・typescript '],
    ],
    usual: 't7',
  },
  { templates: [['py', 'Python']], usual: 'empty' },
])('begins with Node and TypeScript where there is such a template', ({ templates, usual }) => {
  const known = templates.map(([template, name]) => ({ template, name }) as ProjectTemplate);
  expect(usualTemplate(known)).toBe(usual);
});

it.each([
  [' tea-shop ', 'tea-shop'],
  ['..', undefined],
  ['a/b', undefined],
  ['茶'.repeat(86), undefined],
])('sends the folder name %j only if it is one', (name, sent) => {
  const folder = { token: 'secret', name, pathHash: 'hash' };
  const request = localFolderProjectRequest({
    ...{ workspaceId: 'w1', name: ' Shop ', folder, deviceId: 'd1' },
  });
  expect(request).toEqual({
    ...{ workspace_id: 'w1', name: 'Shop', run_location: 'local', local_origin: 'folder' },
    ...{ local_path_hash: 'hash', local_device_id: 'd1' },
    ...(sent && { local_display_name: sent }),
  });
});
