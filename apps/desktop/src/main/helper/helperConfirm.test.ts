/*
 * Checks which requests to the local execution program need the user's yes, what the box says, and
 * what is refused without asking. `check` gives back the parameters to send on or rejects;
 * `failed` and `observe` tell the consent object what happened in the meantime, which changes
 * later checks. Sessions, projects, the program and the box are all fakes, and the tests steer
 * them through the variables that `beforeEach` resets. `asked` turns the last box into a list of
 * lines to compare.
 */
import { mkdir, mkdtemp, realpath, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setMainLang } from '../i18n.ts';
import type { ConsentDialog } from '../window/confirm.ts';
import { createHelperConfirm } from './helperConfirm.ts';

/**
 * Stands for the box: true is a yes. It says yes unless a test queues another answer.
 */
const confirm = vi.fn<(dialog: ConsentDialog) => Promise<boolean>>();
/** What the program answers; a method without an answer fails. */
let program: Record<string, unknown>;
/**
 * Read when `getSession` is called, so a test may put in another record after `consent` is made.
 */
let session: Record<string, unknown>;
let home: string;
let consent: ReturnType<typeof createHelperConfirm>;

beforeEach(async () => {
  // The temporary folder may itself lie behind a symbolic link. The policy tests compare resolved
  // paths, so `home` has to be a resolved one too.
  home = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-home-')));
  // A reset also drops answers queued with the `Once` methods, which a clear would leave for the
  // next test.
  confirm.mockReset().mockResolvedValue(true);
  program = {};
  session = {
    title: '修复\n登录',
    harness: 'codex',
    local_permission_mode: 'ask',
    project_id: 'p1',
  };
  consent = createHelperConfirm({
    getSession: async () => session,
    getProject: async () => ({ name: ' 网站 ' }),
    async helper(method) {
      // Looks for the key, not the value, so a test can also have the program answer null.
      if (!(method in program)) throw new Error('HELPER_UNAVAILABLE: helper 没有在运行');
      return program[method];
    },
    // Plays the record of what the user picked: each path that starts with `shown` in the home
    // folder, so `shown.txt` counts as well.
    granted: async (file) => (file.startsWith(`${home}/shown`) ? file : null),
    home,
    confirm,
  });
});
afterEach(async () => {
  // The language is set for the whole module, not per `consent`, so a test that switches to
  // English would change the texts of the next one.
  setMainLang('zh');
  vi.useRealTimers();
  await rm(home, { recursive: true });
});

/** The question of the last box, with its lines. */
const asked = () => {
  const [{ message, detail, action, warning }] = confirm.mock.lastCall!;
  // Index 0 is the warning mark, 1 the question, and the detail lines start at 2; the slices below
  // count on this. The button's text comes last.
  return [warning ? '!' : '?', message, ...detail.split('\n'), action];
};

describe('a session that starts here', () => {
  const start = { session_id: 's1' };

  it('is asked about in the words of its record', async () => {
    // The line break in the title and the spaces around the project's name must not reach the box.
    expect(await consent.check('local_run.start', start)).toEqual(start);
    expect(asked()).toEqual([
      '?',
      '在这台电脑上运行「修复 登录」？',
      'Codex 会在这台电脑上执行命令，读写项目「网站」在这台电脑上授权的文件夹。',
      '本机权限：请求批准（执行命令、改文件前先问你）。',
      '在本机运行',
    ]);

    setMainLang('en');
    // Each field takes its other path: a title that shows as nothing, an unknown `harness`, a chat
    // without a project, and full access, which turns the box into a warning.
    session = { title: '\u2060', harness: 'new', standalone: true, local_permission_mode: 'full' };
    await consent.check('local_run.start', start);
    expect(asked()).toEqual([
      '!',
      'Run “Untitled chat” on this computer?',
      'The agent will run commands on this computer and read and write this chat’s own temporary folder.',
      'Local permissions: Full access (never asks; can run any command).',
      'Run locally',
    ]);
  });

  it('is asked about once when it only lacked a folder', async () => {
    vi.useFakeTimers();
    // The code is read from the front of the error's message, the form in which errors cross
    // between processes.
    const failed = (code = 'FOLDER_NOT_AUTHORIZED') =>
      consent.failed('local_run.start', start, new Error(`${code}: no folder`));
    const boxes = async (params: Record<string, unknown> = start) => {
      // Clears the calls but keeps the yes, so the count is that of this one check.
      confirm.mockClear();
      await consent.check('local_run.start', params);
      return confirm.mock.calls.length;
    };
    await failed();
    // The first try after the failure goes through unasked and uses up the pass; the second asks
    // again.
    expect([await boxes(), await boxes()]).toEqual([0, 1]);
    await failed();
    // A pass holds for the same parameters only: another `harness` is another question.
    expect(await boxes({ ...start, harness: 'pi' })).toBe(1);
    // Only the lack of a folder earns a pass. After any other code, such as this one, the retry
    // asks.
    await failed('CONFLICT');
    expect(await boxes()).toBe(1);
    await failed();
    // After ten minutes the pass has lapsed, even for the same parameters.
    vi.advanceTimersByTime(600_000);
    expect(await boxes()).toBe(1);
  });

  it('takes along only files that the user has shown', async () => {
    // The session's id stands both in the request and in the message, and the two have to agree.
    const message = (attachment: object) => ({
      session_id: 's1',
      message: {
        session_id: 's1',
        text: null,
        attachments: [{ kind: 'local_file', ...attachment }],
      },
    });
    const refusal = '附件不在已授权的文件夹内';
    const send = (attachment: object) => consent.check('local_run.send', message(attachment));
    await expect(send({ ref: '/etc/passwd' })).rejects.toThrow(refusal);
    // A relative path names no definite file, so it is refused like one outside the shown folders.
    await expect(send({ ref: 'relative' })).rejects.toThrow(refusal);
    // An image may name the file it came from, so `derived_from` is checked too, whatever the
    // attachment's kind.
    await expect(send({ kind: 'image', ref: 'att_1', derived_from: '/etc/\0' })).rejects.toThrow(
      refusal,
    );
    // The null `name` here and the null `text` of the message are gone from what is sent on.
    const shown = { ref: `${home}/shown.txt`, name: null };
    expect(await send(shown)).toEqual({
      session_id: 's1',
      message: {
        session_id: 's1',
        attachments: [{ kind: 'local_file', ref: `${home}/shown.txt` }],
      },
    });
    await expect(
      consent.check('local_run.send', { session_id: 's2', message: { session_id: 's1' } }),
    ).rejects.toThrow('消息的 session_id 与请求不一致');
    // Sending a message asks nothing: it either passes or is refused.
    expect(confirm).not.toHaveBeenCalled();
  });
});

it('shows one box at a time, and tells a no from a failure', async () => {
  // Left open by hand, so the first box is still waiting when the second request comes.
  const answer = Promise.withResolvers<boolean>();
  confirm.mockReturnValueOnce(answer.promise);
  const move = { session_id: 's1', to_side: 'local' };
  const first = consent.check('handoff.start', move);
  // The box opens only after some awaited lookups. Without this wait the second request might come
  // before there is a box.
  await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
  // A second request is refused at once, not queued behind the first.
  await expect(consent.check('handoff.start', move)).rejects.toThrow('已有一个确认框在等待处理');
  answer.resolve(false);
  await expect(first).rejects.toMatchObject({ code: 'CANCELLED', message: 'CANCELLED: 已取消' });
  // The no has closed the box, so the same request may ask again, and now gets the usual yes.
  await consent.check('handoff.start', move);
  expect(asked()[1]).toBe('把「修复 登录」移到这台电脑上继续？');
});

it('lets through unasked what takes back or only looks', async () => {
  // Switching off, removing, moving to the cloud, keeping both versions and denying give this
  // computer's side nothing new, so none of them needs a yes.
  const requests: [string, Record<string, unknown>?][] = [
    ['local_exec.status'],
    ['handoff.start', { session_id: 's1', to_side: 'cloud' }],
    ['sync.resolve_conflict', { conflict_id: 'c', choice: 'keep_both' }],
    ['inventory.sync_set', { enabled: false }],
    ['inventory.sync_selected', { remove: [{}] }],
    ['inventory.item_set_enabled', { item_id: 'i', enabled: false }],
    ['local_exec.confirm_answer', { id: 'unknown', allow: false }],
  ];
  for (const [method, params] of requests) {
    // Compares by identity: the parameters come back as the very same object, or undefined where
    // there were none.
    expect(await consent.check(method, params)).toBe(params);
  }
  expect(confirm).not.toHaveBeenCalled();
});

describe('a folder for a project', () => {
  const folder = (name: string) => ({ project_id: 'p1', path: name });

  it('is one that the user has picked, and not too broad', async () => {
    const path = `${home}/shown`;
    expect(await consent.check('sync.authorize_folder', folder(path))).toEqual(folder(path));
    expect(asked().slice(0, 3)).toEqual(['?', '把这个文件夹同步到项目「网站」？', path]);
    // The same folder for another use gets a question of its own.
    expect(await consent.check('local_exec.set_workdir', folder(path))).toEqual(folder(path));
    expect(asked()[1]).toBe('把这个文件夹作为项目「网站」在这台电脑上的文件夹？');

    confirm.mockClear();
    // This folder was never picked, which is enough to refuse it.
    await expect(consent.check('local_exec.set_workdir', folder('/etc/ssh'))).rejects.toThrow(
      '只能用在选择框里选过的文件夹',
    );
    // Here every path counts as picked, so the refusal below can come only from the breadth of the
    // folder.
    const anything = createHelperConfirm({
      getSession: async () => session,
      getProject: async () => ({}),
      helper: async () => null,
      granted: async (file) => file,
      home,
      confirm,
    });
    await expect(anything.check('local_exec.set_workdir', folder(home))).rejects.toThrow(
      'INVALID_ARGUMENT: 这个文件夹范围太大，请选项目自己的文件夹',
    );
    expect(confirm).not.toHaveBeenCalled();
  });

  it('keeps its files until the user has chosen a version', async () => {
    const choose = (choice: string) =>
      consent.check('sync.resolve_conflict', { conflict_id: 'c1', choice });
    // An empty path can't tell the user which file is at stake, so the choice is refused before a
    // box opens.
    program['sync.conflict_diff'] = { path: '' };
    await expect(choose('keep_cloud')).rejects.toThrow('找不到冲突文件');
    program['sync.conflict_diff'] = { path: 'src/a.ts' };
    await choose('keep_cloud');
    // Taking the cloud's version overwrites a local file, hence the warning mark. Keeping the
    // local one is asked about too, in other words.
    expect(asked().slice(0, 3)).toEqual(['!', '用云端版本覆盖这台电脑上的文件？', 'src/a.ts']);
    await choose('keep_local');
    expect(asked()[1]).toBe('保留这台电脑上的版本？');
  });
});

describe('a sensitive place', () => {
  const answer = (id: string) => consent.check('local_exec.confirm_answer', { id, allow: true });
  // The path comes from the program's event, not from the answer, which carries only an id.
  const report = (data: object) => consent.observe([{ type: 'local_exec.confirm', data }]);

  it('is named by the program, for as long as it waits', async () => {
    await expect(answer('c1')).rejects.toThrow('这个确认请求已过期或不存在');
    report({ id: 'c1', path: '~/.ssh/config' });
    // A no leaves the request waiting, so the next answer for the same id opens the box again.
    // After the yes it is used up.
    confirm.mockResolvedValueOnce(false);
    await expect(answer('c1')).rejects.toThrow('CANCELLED');
    await answer('c1');
    expect(asked().slice(0, 3)).toEqual(['!', '允许智能体访问这个位置？', '~/.ssh/config']);
    await expect(answer('c1')).rejects.toThrow('已过期');

    report({ id: 'c2', path: '/etc' });
    // The program itself withdraws the request, and the id is then as unknown as one never
    // reported.
    report({ id: 'c2', expired: true });
    await expect(answer('c2')).rejects.toThrow('已过期');
  });

  it('is forgotten when 64 others wait', async () => {
    // Ids `c0` to `c64` are 65, one more than is kept. The oldest, `c0`, drops out, while `c1` can
    // still be answered.
    for (let index = 0; index < 65; index += 1) report({ id: `c${index}`, path: '/etc' });
    await expect(answer('c0')).rejects.toThrow('已过期');
    await answer('c1');
  });
});

describe('what this computer shares', () => {
  // The box shows only the part before the `@`, and names the hooks because `has_hooks` is set.
  const item = { name: 'review@market', kind: 'plugin', has_hooks: true };

  it('is counted and listed', async () => {
    setMainLang('en');
    // One selected item, so the English text must use the singular.
    program['inventory.status'] = { sync_enabled: false, count: 1 };
    await consent.check('inventory.sync_set', { enabled: true });
    expect(asked()[2]).toContain('reports the 1 item you selected before (names');
    // With syncing already on, turning it on changes nothing and needs no question.
    program['inventory.status'] = { sync_enabled: true };
    confirm.mockClear();
    await consent.check('inventory.sync_set', { enabled: true });
    expect(confirm).not.toHaveBeenCalled();

    const add = Array.from({ length: 10 }, (_, index) => ({ name: `skill${index}` }));
    await consent.check('inventory.sync_selected', { add });
    expect(asked()[1]).toBe('Sync 10 selected items to the workspace?');
    // The names start at index 2, so `skill7` at index 9 is the eighth and last one listed. The
    // two others are only counted.
    expect(asked().slice(9, 12)).toEqual(['· skill7', '…and 2 more', '']);
  });

  it('is asked about again only when it is shared in another way', async () => {
    // The entry that is no record must be passed over without failing the lookup.
    program['inventory.list'] = { items: ['odd', { item_id: 'i1', item }] };
    const secret_bindings = { API_KEY: 'production key' };
    const share = (more: object = {}) =>
      consent.check('inventory.promote', { item_id: 'i1', secret_bindings, ...more });
    await share();
    // Same item, same bindings: the earlier yes still covers it. Acknowledging the hooks makes it
    // another request, and the box comes again.
    await share();
    expect(confirm).toHaveBeenCalledTimes(1);
    await share({ acknowledge_hooks: true });
    expect(asked()).toEqual([
      '!',
      '把插件「review」共享到工作区？',
      '会把它的整个目录打包上传到工作区。',
      '工作区接入的所有设备和云端任务都能使用它。之后可以在设置 · 插件里停止共享。',
      '云端任务会把这些工作区密钥交给它：',
      '· ${API_KEY} → production key',
      '它带 hooks：云端任务会在工具调用前后自动执行其中的命令。',
      '共享',
    ]);
    await expect(
      consent.check('inventory.item_set_enabled', { item_id: 'i2', enabled: true }),
    ).rejects.toThrow('这台电脑上没有找到这一项');
  });
});

describe('this computer’s policy', () => {
  const set = (change: Record<string, unknown>) => consent.check('local_exec.policy_set', change);
  // The narrow starting point: one folder, one secret, sensitive places denied. Each test changes
  // it to see which way a step goes.
  const strict = {
    exec_enabled: true,
    exec_scope: 'project',
    exec_roots: ['/gone'],
    sensitive_paths_mode: 'deny',
    permission_cap: 'default',
    secret_allowlist_mode: 'list',
    secret_allowlist: ['a'],
    env_overrides: { A: '1' },
  };

  it('narrows without a question', async () => {
    program['local_exec.policy'] = {
      exec_enabled: true,
      exec_scope: 'global',
      permission_cap: null,
    };
    // Every field here is tighter than the policy it replaces: one project instead of everything,
    // a cap instead of none, and off instead of on.
    await set({ exec_scope: 'project', permission_cap: 'auto', exec_enabled: false });
    program['local_exec.policy'] = strict;
    // Emptying the lists takes away secrets and variables, so it counts as narrowing too.
    await set({ ...strict, secret_allowlist: [], env_overrides: {} });
    expect(confirm).not.toHaveBeenCalled();
  });

  it('widens once the user has seen each step', async () => {
    program['local_exec.policy'] = strict;
    await mkdir(`${home}/code`);
    // Gives one folder two names, to show that new folders are resolved before they are compared.
    await symlink(`${home}/code`, `${home}/link`);
    // Widens each field at once. Values already in the policy, such as secret `a` and variable
    // `A`, must not be listed as new.
    const change = {
      exec_scope: 'global',
      exec_roots: ['/gone', '~/link', `${home}/code`],
      sensitive_paths_mode: 'confirm',
      permission_cap: 'full',
      secret_allowlist_mode: 'all',
      secret_allowlist: ['a', 'b', 'c'],
      env_overrides: { A: '1', B: '2', C: 'x'.repeat(61) },
    };
    // The link and its target become one entry. `/gone` doesn't exist but stays, as it was in the
    // policy before; only new folders have to be there.
    expect(await set(change)).toEqual({ ...change, exec_roots: ['/gone', `${home}/code`] });
    // Two secrets are new, `b` and `c`. The 61 characters of `C` are one over the limit of 60, so
    // 24 from the front and 35 from the end remain around the ellipsis.
    expect(asked()).toEqual([
      '!',
      '放宽这台电脑的执行授权？',
      '访问范围：整台电脑（主目录和根目录 /，可以读写你有权限的所有文件）',
      '新增目录：',
      `  ${home}/code`,
      '敏感位置：每次询问',
      '权限上限：不设上限',
      '可下发的密钥：全部工作区密钥',
      '可下发的密钥：新增 2 个',
      `环境变量：B=2、C=${'x'.repeat(24)}…${'x'.repeat(35)}`,
      '',
      '对之后所有在这台电脑上执行的任务长期有效（新建的执行连接立即生效），可在设置 · 机器里改回。',
      '放宽授权',
    ]);
  });

  it('takes no folder that is missing or too broad', async () => {
    program['local_exec.policy'] = strict;
    const refused = async (root: string, why: string) =>
      expect(set({ exec_roots: [root] })).rejects.toThrow(`INVALID_ARGUMENT: ${why}`);
    // The message names the path with `~` already replaced, so the user sees where the search
    // went.
    await refused('~/missing', `找不到这个文件夹：${home}/missing`);
    await refused('code', '请填写完整路径（以 / 或 ~/ 开头）：code');
    // This is the home folder itself, which would open up everything in it.
    await refused('~/', `这个目录范围太大（${home}）`);
    expect(confirm).not.toHaveBeenCalled();
  });

  it('is shown whole when execution is turned on', async () => {
    setMainLang('en');
    // The program has no policy to give here, so the box shows the defaults, the widest access
    // among them, and says that it couldn't read the settings.
    await set({ exec_enabled: true });
    expect(asked()).toEqual([
      '!',
      'Allow the cloud Agent to use your entire computer?',
      'Access scope: Entire computer. The Agent can run any command and read and write every file you have access to:',
      `  ${home} (home folder)`,
      '  / (root folder)',
      'Sensitive locations (SSH, keychains, system settings, etc.): Ask each time',
      'Permission limit: No limit (tasks can use Full access and run any command without asking)',
      'Allowed secrets: All workspace secrets (available to every task on this computer)',
      '(Couldn’t read this computer’s current settings; defaults are shown above.)',
      '',
      'Once on, this applies to every future task that runs on this computer, without asking per task. You can turn it off in Settings · Machines.',
      'Allow entire computer',
    ]);

    // Two more than the box lists: five are shown, then a line with the total of seven.
    const exec_roots = Array.from({ length: 7 }, (_, index) => `/srv/${index}`);
    program['local_exec.policy'] = {
      ...strict,
      exec_enabled: false,
      exec_scope: 'custom',
      exec_roots,
    };
    // Only the switch is sent, yet the box must show the scope and limits stored earlier, because
    // they take effect with it.
    await set({ exec_enabled: true });
    expect(asked().slice(1, 11)).toEqual([
      'Allow the cloud Agent to run on this computer?',
      'Access scope: Selected folders:',
      ...exec_roots.slice(0, 5).map((root) => `  ${root}`),
      '  …7 in total',
      'Commands run with your account’s permissions and may reach files outside this scope.',
      'Sensitive locations (SSH, keychains, system settings, etc.): Block access',
    ]);
  });
});
