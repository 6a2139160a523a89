/*
 * Checks in one table how a frame opens an address. Each row overrides just the conditions it is
 * about, and the whole result is compared, so an extra or missing field fails too.
 */
import { expect, it } from 'vitest';
import { frameOpening, type FrameConditions } from './frameOpening.ts';

/**
 * Encrypted on purpose: the row with the http site is blocked only because the page itself uses
 * https.
 */
const PAGE = 'https://app.example';
/**
 * The plain case: servers run in the cloud and can be reached, and without `embeddable` the page's
 * policy keeps nothing out.
 */
const conditions: FrameConditions = {
  isUnavailable: false,
  direct: false,
  isSafariLike: false,
  pageOrigin: PAGE,
};
/**
 * Has a query and a fragment, to show that both stay in the path handed to the service.
 */
const server = 'http://localhost:3000/a?b#c';
const screen = (view: string) => ({ kind: 'screen', view });

it.each<[string, string | null, Partial<FrameConditions>, object]>([
  ['a blank tab', null, {}, screen('empty')],
  ['a development server', server, {}, { kind: 'service', port: 3000, path: '/a?b#c' }],
  ['one that can’t be reached', server, { isUnavailable: true }, screen('empty')],
  // The service knows only the cloud server's port of that number.
  ['one on this computer', server, { direct: true }, screen('block')],
  ['one, where frames get no sign-in', server, { isSafariLike: true }, screen('auth')],
  ['the interface itself', `${PAGE}/x`, {}, screen('block')],
  ['an outside site', 'https://a.example/', {}, { kind: 'outside', url: 'https://a.example/' }],
  ['one that is not encrypted, unlike the page', 'http://a.example/', {}, screen('block')],
  [
    'one that the page’s policy keeps out',
    'https://a.example/',
    { embeddable: () => false },
    screen('block'),
  ],
])('opens %s', (_name, url, given, opening) => {
  expect(frameOpening(url, { ...conditions, ...given })).toEqual(opening);
});
