import type { Session } from '@qd/contracts/session.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { at, chat, startFakeSidebar } from '#testing/fakeSidebar.ts';

const some = <Do extends string>(does: Do, weight = 1) => ({
  weight,
  arbitrary: fc.record({ do: fc.constant(does), n: fc.nat(5) }),
});
const step = fc.oneof(
  ...[some('create'), some('rename', 2), some('moveElsewhere'), some('pin'), some('archive')],
  ...[some('delete'), some('groupHere'), some('groupElsewhere'), some('hear', 4)],
  ...[some('answer', 4), some('fail', 2), some('loseConnection'), some('reload', 3)],
);
type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

it('ends with what the service has, whatever gets lost, late or out of order', async () => {
  await fc.assert(fc.asyncProperty(fc.array(step, { maxLength: 25 }), endsAlike), {
    numRuns: 400,
  });
});

async function endsAlike(steps: Step[]): Promise<void> {
  const sidebar = await startFakeSidebar({ sessions: [chat('s1', 1), chat('s2', 2)] });
  const { service, answers, sync, groups } = sidebar;
  const news: (() => Promise<void>)[] = [];
  const held: { answer: () => void; fail: () => void }[] = [];
  let minute = 10;

  for (const [operation, answer] of Object.entries(answers)) {
    answers[operation] = async (params) => {
      const before = service.prefs;
      const told = structuredClone(await answer(params));
      const { prefs } = service;
      if (prefs !== before) news.push(() => sidebar.tellPrefs(prefs));
      await new Promise<void>((resolve, reject) => {
        held.push({ answer: resolve, fail: () => reject(new NetworkError()) });
      });
      return told;
    };
  }

  function change(n: number, fieldsOf: (session: Session) => Partial<Session>): void {
    const there = service.sessions.filter(({ state }) => state !== 'deleted');
    const session = there[n % there.length];
    if (!session) return;
    minute += 1;
    const changed: Session = {
      ...{ ...session, ...fieldsOf(session), updated_at: at(minute) },
      revision: (session.revision ?? 1) + 1,
    };
    service.sessions = service.sessions.map((one) => (one === session ? changed : one));
    news.push(() => sidebar.tell(changed));
  }
  const projectOf = (n: number) => (n % 2 === 0 ? 'p1' : 'p2');

  const play: Record<Step['do'], (n: number) => unknown> = {
    create() {
      minute += 1;
      const created = chat(`s${minute}`, minute);
      service.sessions = [...service.sessions, created];
      news.push(() => sidebar.tell(created));
    },
    rename: (n) => change(n, () => ({ title: `Title ${minute}`, last_activity_at: at(minute) })),
    moveElsewhere: (n) => change(n, () => ({ project_id: projectOf(n) })),
    pin: (n) => change(n, ({ pinned }) => ({ pinned: !pinned })),
    archive: (n) => change(n, () => ({ state: 'archived' })),
    delete: (n) => change(n, () => ({ state: 'deleted' })),
    groupHere(n) {
      const id = service.sessions[n % service.sessions.length]!.session_id;
      sync.setGroups({ ...sync.data.getState().groups, [id]: projectOf(n) }).catch(() => {});
    },
    groupElsewhere(n) {
      const id = service.sessions[n % service.sessions.length]!.session_id;
      minute += 1;
      const session_groups = { ...service.prefs.session_groups, [id]: projectOf(n + 1) };
      const prefs = { ...service.prefs, session_groups, updated_at: at(minute) };
      service.prefs = prefs;
      news.push(() => sidebar.tellPrefs(prefs));
    },
    hear: () => news.shift()?.(),
    answer: (n) => held.splice(n % Math.max(held.length, 1), 1)[0]?.answer(),
    fail: (n) => held.splice(n % Math.max(held.length, 1), 1)[0]?.fail(),
    loseConnection: () => sidebar.loseConnection(() => void (news.length = 0)),
    reload: () => void sync.reload(),
  };
  async function settle(): Promise<void> {
    do {
      await news.shift()?.();
      held.shift()?.answer();
      await settlePromises();
      // What is in doubt is asked for a little later.
      if (held.length + news.length === 0) await sidebar.scheduler.advance(10_000);
    } while (held.length + news.length > 0);
  }
  for (const { do: does, n } of steps) {
    await play[does](n);
    await settlePromises();
  }
  await settle();

  const fresh = await startFakeSidebar({ ...service });
  expect(groups()).toEqual(fresh.groups());
  for (const { stop } of [sidebar, fresh]) stop();
}
