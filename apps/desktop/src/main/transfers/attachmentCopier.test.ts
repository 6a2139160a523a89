/*
 * Copies real files between the folders `shown` and `project` of a temporary root, with the
 * helper's answer about the session mocked. The cases cover where a copy lies and that git ignores
 * it, when none is needed, each refusal with its reason, a link in the way and a cancelled copy.
 * Several of them also list the folder afterwards, as a copy that fails must leave no files
 * behind.
 */
import { mkdir, readdir, readFile, symlink, truncate, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { describe, expect, it } from 'vitest';
import type { AttachmentCopier } from '../localServices.ts';
import { useTransferFolder } from '../testing/transfers.ts';
import { createAttachmentCopier } from './attachmentCopier.ts';

const MB = 1024 * 1024;
const { at, start } = useTransferFolder();

describe('a copy for an agent on this computer', () => {
  const inProject = (id: string) => ({ exec_here: true, roots: [at(id)] });

  it('lies in a hidden folder of the project, which git leaves alone', async () => {
    // A repository and a linked worktree laid out by hand: `branch/.git` points to
    // `.git/worktrees/w`, and `../..` from there leads back to `project/.git`. Both therefore
    // share one exclude file.
    for (const folder of ['.git/info', '.git/worktrees/w', 'branch']) {
      await mkdir(at(`project/${folder}`), { recursive: true });
    }
    await writeFile(at('project/.git/HEAD'), '');
    // There is no line break at the end, so an entry that was simply appended would run into
    // `*.log`.
    await writeFile(at('project/.git/info/exclude'), '*.log');
    await writeFile(at('project/.git/worktrees/w/commondir'), '../..\n');
    await writeFile(at('project/branch/.git'), 'gitdir: ../.git/worktrees/w\n');

    const { deps, helperRequest, events } = await start();
    // The session id serves as the folder's name here, so `project/branch` makes the worktree the
    // project.
    helperRequest.mockImplementation(async (_method, params) =>
      inProject(String(params!.session_id)),
    );
    const copier = createAttachmentCopier(deps);
    const inMemory = { name: '../a.txt', data: Buffer.from('abc') };
    // Three copies of one name at the same time: each needs a folder of its own, and the exclude
    // file must still gain a single line.
    const copies = await Promise.all(
      [at('shown/a.txt'), at('shown/a.txt'), inMemory].map((file, index) =>
        copier.copy(`c${index}`, 'project', file),
      ),
    );
    // A new copier remembers nothing of the first one's look at git, so it has to find the
    // existing line in the file.
    await createAttachmentCopier(deps).copy('c4', 'project/branch', at('shown/a.txt'));

    const files = copies.map((copy) => (copy.ok ? copy.path : copy.reason));
    expect(new Set(files).size).toBe(3);
    for (const file of files) {
      expect(path.relative(at('project'), file)).toMatch(/^\.qd-attachments\/c[0-9a-z]+\/a\.txt$/);
      expect(await readFile(file, 'utf8')).toBe('abc');
    }
    expect(events.at(-1)).toEqual({ id: 'c4', ratio: 1 });
    const exclude = await readFile(at('project/.git/info/exclude'), 'utf8');
    expect(exclude).toBe('*.log\n.qd-attachments/\n');
  });

  it('isn’t made of a file that the agent can read already', async () => {
    const { deps, helperRequest } = await start();
    helperRequest.mockResolvedValue(inProject('shown'));
    const copy = await createAttachmentCopier(deps).copy('c1', 's1', at('shown/a.txt'));
    expect(copy).toEqual({ ok: true, path: at('shown/a.txt'), copied: false });
    expect(await readdir(at('shown'))).toEqual(['a.txt']);
  });

  // Only some users of Windows may make links to files.
  it.skipIf(process.platform === 'win32').each([
    { file: 'shown', reason: 'not_file' },
    { file: 'shown/link', reason: 'not_file' },
    { file: 'project', reason: 'no_path' },
    { file: 'shown/a.txt', session: { exec_here: false }, reason: 'not_here' },
    { file: 'shown/large', reason: 'too_large' },
  ])('is refused of $file: $reason', async ({ file, session, reason }) => {
    await symlink(at('shown/a.txt'), at('shown/link'));
    await writeFile(at('shown/large'), '');
    // One byte above the limit, 26214401 in all. Truncating gives the file that size without
    // writing its content.
    await truncate(at('shown/large'), 25 * MB + 1);
    const { deps, helperRequest } = await start();
    helperRequest.mockResolvedValue(session ?? inProject('project'));
    const copy = await createAttachmentCopier(deps).copy('c1', 's1', at(file));
    expect(copy).toEqual({ ok: false, reason });
    // Not even the hidden folder is made for a refused file.
    expect(await readdir(at('project'))).toEqual([]);
  });

  it('never follows a link out of the project', async () => {
    const { deps, helperRequest, log } = await start();
    helperRequest.mockResolvedValue(inProject('project'));
    await mkdir(at('elsewhere'));
    // Windows lets any user make a junction; other systems ignore the word.
    await symlink(at('elsewhere'), at('project/.qd-attachments'), 'junction');
    const copy = await createAttachmentCopier(deps).copy('c1', 's1', at('shown/a.txt'));
    expect([copy, await readdir(at('elsewhere'))]).toEqual([{ ok: false, reason: 'io' }, []]);
    expect(log).toHaveLength(1);
  });

  it('leaves nothing when it is cancelled half way', async () => {
    const { deps, helperRequest } = await start();
    helperRequest.mockResolvedValue(inProject('project'));
    // Exactly the limit, so the size alone doesn't get it refused.
    await truncate(at('shown/a.txt'), 25 * MB);
    // Cancels from within the progress report, which comes after bytes have been written.
    const emit = () => copier.cancelAll();
    const copier: AttachmentCopier = createAttachmentCopier({ ...deps, emit });
    const copy = await copier.copy('c1', 's1', at('shown/a.txt'));
    expect(copy).toEqual({ ok: false, reason: 'cancelled' });
    // The copy's own folder is gone, while the hidden folder around it stays.
    expect(await readdir(at('project/.qd-attachments'))).toEqual([]);
  });
});
