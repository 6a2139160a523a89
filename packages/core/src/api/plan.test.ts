/*
 * Checks how `planRequest` turns an operation and its parameters into method, URL and body. The
 * first table covers requests that carry their parameters in the URL, the second those with a JSON
 * body, the third the refusals.
 */
import type { OperationId } from '@qd/contracts/calls.ts';
import { describe, expect, it } from 'vitest';
import { planRequest } from './plan.ts';

const page = { cursor: 'C', limit: 50 };

describe('planRequest', () => {
  // Zero and false are sent because they are turned into text before the check for emptiness,
  // while null, '' and lists drop out. The dots in `a/b..` stay, since only a segment that is
  // exactly `.` or `..` is refused. A `limit` of its own beats the one in `page`, so 5 wins over
  // 50. Half a surrogate pair becomes U+FFFD, which is escaped as `%EF%BF%BD`.
  it.each<[OperationId, object | undefined, string]>([
    ['account.GetMe', undefined, 'GET /v1/me'],
    ['session.GetSession', { session_id: 'a/b..' }, 'GET /v1/sessions/a%2Fb..'],
    ['connector.Revoke', { connector_ref: 'R', revision: 3 }, 'DELETE /v1/connectors/R?revision=3'],
    [
      'messaging.FetchMessages',
      { limit: 500, session_id: 'S', since_seq: 0, tail: false, before_seq: null, max_turns: '' },
      'GET /v1/sessions/S/messages?limit=500&since_seq=0&tail=false',
    ],
    [
      'usage.Query',
      { tz: 'a b&c=é', sources: ['x'], filter: { a: 1 } },
      'GET /v1/usage?tz=a%20b%26c%3D%C3%A9',
    ],
    [
      'session.ListSessions',
      { project_id: 'P', page },
      'GET /v1/projects/P/sessions?page=C&limit=50',
    ],
    [
      'notify.ListNotifications',
      { page, channel: 'x' },
      'GET /v1/notifications?cursor=C&limit=50&channel=x',
    ],
    ['notify.ListNotifications', { page, limit: 5 }, 'GET /v1/notifications?cursor=C&limit=5'],
    ['notify.ListNotifications', { page: 2 }, 'GET /v1/notifications?page=2'],
    ['notify.ListNotifications', { page: [2] }, 'GET /v1/notifications'],
    [
      'connector.ListGithubRepos',
      { connector_ref: 'R', q: 'cut \ud83d' },
      'GET /v1/connectors/R/github-repos?q=cut%20%EF%BF%BD',
    ],
  ])('%s with %j is %s', (operation, params, expected) => {
    const { method, url, body } = planRequest(operation, params);
    expect(`${method} ${url}`).toBe(expected);
    expect(body).toBeUndefined();
  });

  // Path parameters stay in the body too. JSON leaves out the undefined `attachments` but keeps
  // null and the empty text, and a call without parameters still sends `{}`.
  it.each<[OperationId, object | undefined, string, string]>([
    ['upload.Commit', undefined, 'POST /v1/uploads:commit', '{}'],
    [
      'session.EditMessage',
      { session_id: 'S', seq: 7, text: '', page, attachments: undefined, note: null },
      'POST /v1/sessions/S/messages/7:edit',
      '{"session_id":"S","seq":7,"text":"","page":{"cursor":"C","limit":50},"note":null}',
    ],
    [
      'account.SetAutoSourceFallback',
      { enabled: true },
      'PUT /v1/me/model-config/auto-fallback',
      '{"enabled":true}',
    ],
  ])('%s sends everything in its body', (operation, params, expected, body) => {
    const plan = planRequest(operation, params);
    expect([`${plan.method} ${plan.url}`, plan.body]).toEqual([expected, body]);
  });

  // `constructor` is inherited by plain objects, so it must not pass for an operation.
  it.each([
    ['session.getSession', {}, '未知操作 session.getSession'],
    ['constructor', {}, '未知操作 constructor'],
    ['session.GetSession', {}, 'session.GetSession 缺少路径参数 session_id'],
    ['session.GetSession', { session_id: '' }, 'session.GetSession 缺少路径参数 session_id'],
    ['session.GetSession', { session_id: '..' }, 'session.GetSession 路径参数 session_id 不合法'],
  ])('refuses %s with %j', (operation, params, message) => {
    expect(() => planRequest(operation as OperationId, params)).toThrow(message);
  });
});
