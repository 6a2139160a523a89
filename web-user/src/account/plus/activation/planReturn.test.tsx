import { beforeEach, expect, it } from 'vitest';
import { PLUS_RETURN_KEY, readPlusReturn, writePlusReturn, type ReturnTo } from './planReturn.ts';

const DAY_MS = 24 * 60 * 60_000;
const returnTo: ReturnTo = {
  route: '/projects?new',
  action: 'project',
  intent: { kind: 'github.import', repos: ['a/b'] },
};

beforeEach(() => sessionStorage.clear());

it('remembers for a day where the user was', () => {
  writePlusReturn(returnTo, 1_000_000);
  expect(readPlusReturn(1_000_000 + DAY_MS)).toEqual(returnTo);
  expect(readPlusReturn(1_000_000 + DAY_MS + 1)).toBeNull();
  expect(readPlusReturn(1_000_000 - 59_000)).toEqual(returnTo);
  expect(readPlusReturn(1_000_000 - 61_000)).toBeNull();

  writePlusReturn({ ...returnTo, action: 'schedule' }, 0);
  expect(readPlusReturn(0)).toEqual({ route: returnTo.route, action: 'schedule' });
});

it.each(['//example.com', '/\\example.com', 'https://example.com', ''])(
  'leads nowhere outside the interface: %s',
  (route) => {
    writePlusReturn(returnTo, 0);
    writePlusReturn({ ...returnTo, route }, 0);
    expect(sessionStorage.getItem(PLUS_RETURN_KEY)).toBeNull();
    sessionStorage.setItem(PLUS_RETURN_KEY, JSON.stringify({ route, at: 0 }));
    expect(readPlusReturn(0)).toBeNull();
  },
);
