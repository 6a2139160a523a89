import { describe, expect, it } from 'vitest';
import {
  desktopControlEndedText,
  errorEventNotice,
  imageAttachments,
  isCredentialMissing,
  modelSwitchItem,
  stopNotice,
  upgradingNotice,
} from './notices.ts';

const NOT_LOGGED_IN = 'Not logged in · Please run /login';

describe('stopNotice', () => {
  const running = {
    turnOpen: true,
    turnEnded: false,
    upgradeNoticed: false,
    failureShown: false,
  };
  const resting = { ...running, turnOpen: false };

  it.each([
    { status: 'turn_stopped', reason: 'steered', turn: running, notice: undefined },
    { status: 'turn_stopped', turn: { ...resting, turnEnded: true }, notice: undefined },
    { status: 'turn_stopped', turn: running, notice: { tone: 'info' } },
    {
      status: 'turn_stopped',
      reason: 'helper_offline',
      turn: running,
      notice: { tone: 'info', rn: 'helper_offline' },
    },
    {
      status: 'turn_stopped',
      reason: 'machine_revoked',
      turn: { ...resting, turnEnded: true },
      notice: { tone: 'warning' },
    },
    {
      status: 'turn_stopped',
      reason: 'runner_upgrade',
      turn: running,
      notice: { tone: 'warning', rn: 'upgraded' },
    },
    { status: 'run_interrupted', reason: 'lost', turn: running, notice: { tone: 'warning' } },
    {
      status: 'run_interrupted',
      reason: 'lost',
      turn: resting,
      notice: { tone: 'info', rn: 'dormant' },
    },
    {
      status: 'run_interrupted',
      reason: 'shutdown',
      turn: running,
      notice: { tone: 'info', rn: 'shutdown' },
    },
    {
      status: 'run_interrupted',
      reason: 'runner_upgrade',
      turn: { ...resting, upgradeNoticed: true },
      notice: undefined,
    },
    { status: 'run_interrupted', reason: 'valueOf', turn: running, notice: { tone: 'warning' } },
    { status: 'run_failed', turn: resting, notice: { tone: 'danger' } },
    { status: 'turn_completed', turn: running, notice: undefined },
  ])('of $status for $reason is $notice', ({ status, reason, turn, notice }) => {
    const { text: _text, msg: _msg, ...rest } = stopNotice({ status, reason }, turn) ?? {};
    expect(rest).toEqual(notice ?? {});
  });

  it('tells a lost server from one that restarted', () => {
    const lost = stopNotice({ status: 'run_interrupted', reason: 'lost' }, running);
    expect(lost?.msg?.en).toMatch(/^Your cloud server went offline unexpectedly/);
    expect(lost?.text).toBe(lost?.msg?.zh);
  });
});

describe('errorEventNotice', () => {
  it('turns the link of a repository error into a button', () => {
    const url = 'https://github.com/settings/installations/1';
    const message = `No access to a/b (${url}).`;

    expect(errorEventNotice({ code: 'github_no_repo_access', message })).toMatchObject({
      tone: 'info',
      text: 'No access to a/b',
      action: { url, labelMsg: { en: 'Adjust' } },
    });
    expect(
      errorEventNotice({ code: 'github_no_repo_access', message: `没有授权（${url}）` }).text,
    ).toBe('没有授权');
    expect(errorEventNotice({ code: 'github_no_repo_access', message: url }).msg?.en).toBe(
      'GitHub hasn’t granted access to this repository',
    );
    expect(
      errorEventNotice({ code: 'github_no_repo_access', message: 'javascript:alert(1)' }).action,
    ).toBeUndefined();
  });

  it.each([
    {
      why: 'a skipped plugin by its own message',
      error: { code: 'plugin_skipped', message: 'No lint' },
      notice: { tone: 'info', icon: 'info', text: 'No lint' },
    },
    {
      why: 'a missing sign-in with what the agent said',
      error: { code: 'agent', message: `${NOT_LOGGED_IN} ` },
      notice: { tone: 'danger', detail: NOT_LOGGED_IN },
    },
    {
      why: 'an attachment error in both languages',
      error: { code: 'image_download_failed', message: '500' },
      notice: {
        code: 'image_download_failed',
        msg: { en: 'Couldn’t read the image. Upload it again' },
      },
    },
    {
      why: 'any other error by its message',
      error: { code: 'x', message: 'Broken' },
      notice: { tone: 'danger', text: 'Broken', code: 'x' },
    },
    {
      why: 'an error without a word in general terms',
      error: { message: '' },
      notice: { tone: 'danger', msg: { en: 'Something went wrong' } },
    },
  ])('shows $why', ({ error, notice }) => {
    expect(errorEventNotice(error)).toMatchObject(notice);
  });
});

it.each([
  [{ code: 'credential_missing' }, true],
  [{ message: NOT_LOGGED_IN }, true],
  [{ code: 'subscription_expired', message: NOT_LOGGED_IN }, false],
  [{ message: `It says: ${NOT_LOGGED_IN}` }, false],
  [undefined, false],
])('isCredentialMissing of %o is %s', (error, expected) => {
  expect(isCredentialMissing(error)).toBe(expected);
});

it('an update of the cloud server shows the text that came with it, if any', () => {
  const mark = { tone: 'info', icon: 'loader', rn: 'upgrading' };
  expect(upgradingNotice({ message: 'Soon' })).toEqual({ ...mark, text: 'Soon' });
  expect(upgradingNotice({ message: '' })).toMatchObject({ ...mark, msg: { en: /updating/ } });
});

describe('modelSwitchItem', () => {
  it('names only the source when the model stays', () => {
    const to = { model: 'm1', src: 'user_api_key', gid: 'k1' };
    expect(modelSwitchItem({ reason: 'user', from: { model: 'm1' }, to })).toEqual({
      to: 'm1',
      source: 'BYOK',
      byokRef: 'k1',
      sourceOnly: true,
    });
  });

  it('keeps both sides of a switch that the service made', () => {
    const from = { model: 'm1', src: 'gateway_issued' };
    const to = { model: 'm2', src: 'user_subscription', gid: 'a1' };
    const item = modelSwitchItem({ reason: 'auto_fallback', from, to, compacted: false });
    expect(item).toMatchObject({
      reason: 'auto_fallback',
      from,
      toRef: to,
      sourceMsg: { en: 'Subscription' },
      sourceRef: 'a1',
      compacted: false,
    });
  });
});

it('imageAttachments takes the first eight pictures that the timeline can show', () => {
  const image = { kind: 'image', ref: 'r' };
  const others = [
    { ...image, content_type: 'image/svg+xml' },
    { kind: 'image', content_type: 'image/png' },
    { ...image, kind: 'audio' },
  ];
  const images = Array.from({ length: 9 }, (_, index) => ({ ...image, name: `${index}.png` }));

  expect(imageAttachments([...others, ...images])).toEqual(images.slice(0, 8));
  expect(imageAttachments(others)).toBeUndefined();
});

it.each([
  [undefined, 'You used the cloud server for under a minute. The agent wasn’t affected.'],
  [59, 'You used the cloud server for under a minute. The agent wasn’t affected.'],
  [90, 'You used the cloud server for 2 min. The agent wasn’t affected.'],
])('after %s s of desktop control: %s', (seconds, text) => {
  expect(desktopControlEndedText(seconds).en).toBe(text);
});
