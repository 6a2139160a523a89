import type { SessionState } from '@qd/contracts/session.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { sessionGroup } from '#app/sessions/index.ts';
import { settingsBack } from '#app/shell/settingsBack.ts';
import { translate } from '#kit/text/language.ts';
import { ACTIVITY_STATE_FILTERS } from '#activity/page/activityFilters.ts';
import { nextChatInNeed } from './chatOrder.ts';

const STATES = {
  ...{ queued: false, starting: false, running: false, waiting: true, paused: true },
  ...{ idle: false, suspended: false, remote: false, archived: false, deleted: false },
} satisfies Record<SessionState, boolean>;

it.each(Object.entries(STATES) as [SessionState, boolean][])(
  'a chat that is %s waits for the user (%s), whoever tells',
  (state, isInNeed) => {
    const chat = fakeSession({ state });
    const listed = ACTIVITY_STATE_FILTERS.filter(({ states }) => states.some((s) => s === state));
    expect({
      command: nextChatInNeed([chat], undefined) === chat,
      sidebar: sessionGroup(chat) === 'wait',
      settings: settingsBack({ p1: [chat] }, 0, translate).kind === 'wait',
      activity: listed.some(({ value }) => value === 'waiting'),
    }).toEqual({ command: isInNeed, sidebar: isInNeed, settings: isInNeed, activity: isInNeed });
  },
);
