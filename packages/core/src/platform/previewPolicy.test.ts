/*
 * Checks the rules that sort an address for previews and decide where it may load. The main table
 * runs each address through `verdictsOf` and compares five answers at once with a named row of
 * `verdicts`, so functions that stop agreeing with each other fail there. Later tests change one
 * condition: a service on this machine, an added test page, a navigation in a frame instead of the
 * page. Variants of the policy are new objects, never changes to `site`, so the tests don't depend
 * on their order.
 */
import { describe, expect, it } from 'vitest';
import {
  browserUserAgent,
  isAllowedFrameNavigation,
  isEmbeddableUrl,
  isFrameEmbeddableUrl,
  isPreviewBaseDomain,
  nativeNavigation,
  previewKindOf,
} from './previewPolicy.ts';

const site = { apiBase: 'https://api.tolvenar.test/v', previewDomain: 'preview.test' };
const id = 'a1'.repeat(13);

/** What each asker may do: a frame of the interface, both native views, the page with a link. */
function verdictsOf(url: string) {
  // `external` plays three parts here: the view that is passed in, a navigation verdict and a
  // preview kind. The `true` means that the page itself navigates, not a frame inside it.
  return {
    frame: isAllowedFrameNavigation(url, site) ? 'allow' : 'block',
    preview: nativeNavigation('preview', url, true, site),
    external: nativeNavigation('external', url, true, site),
    kind: previewKindOf(url, site),
    embeddable: isEmbeddableUrl(url, site),
  };
}

/**
 * A kind alone doesn't settle the rest: `gateway` and `api` are both `preview`, yet the external
 * view loads the first and not the second.
 */
const verdicts = {
  gateway: {
    frame: 'allow',
    preview: 'allow',
    external: 'allow',
    kind: 'preview',
    embeddable: true,
  },
  api: {
    frame: 'allow',
    preview: 'allow',
    external: 'external',
    kind: 'preview',
    embeddable: false,
  },
  outside: {
    frame: 'block',
    preview: 'external',
    external: 'allow',
    kind: 'external',
    embeddable: true,
  },
  refused: {
    frame: 'block',
    preview: 'external',
    external: 'external',
    kind: null,
    embeddable: false,
  },
  local: { frame: 'allow', preview: 'block', external: 'block', kind: null, embeddable: false },
};

// The third text only explains the row in the test's name. Hosts with a dot at the end need rows
// of their own: URL parsing keeps the dot, so a plain comparison of names would take them for
// outside sites, though DNS finds the same host.
it.each<[keyof typeof verdicts, string, string]>([
  ['gateway', 'https://3000-abc.preview.test/x', 'a port'],
  ['gateway', 'https://desk-abc.preview.test:443/', 'a desk, with the usual port'],
  ['gateway', `https://${id}.relay1.preview.test/`, 'a session behind a relay'],
  ['api', 'https://api.tolvenar.test/other', 'the service'],
  ['outside', 'http://3000-abc.preview.test/', 'the gateway speaks https only'],
  ['outside', 'https://3000-abc.preview.test:8443/', 'and on its usual port only'],
  ['outside', 'https://preview.test/', 'the domain itself has no label'],
  ['outside', 'https://3000-abc.preview.test.evil.test/', 'a name that only looks alike'],
  ['outside', 'https://evil-3000-abc.preview.test/', 'a label that only ends like one'],
  ['outside', 'https://example.test/', 'any other site'],
  ['refused', 'https://s-abc.preview.test/', 'a share link'],
  ['refused', 'https://s-abc.relay1.preview.test/', 'a share link behind a relay'],
  ['refused', 'https://s-abc.preview.test./', 'a share link with a dot at its end'],
  ['refused', 'https://3000-abc.preview.test./', 'a gateway host with a dot at its end'],
  ['refused', 'https://api.tolvenar.test:8443/', 'the service on another port'],
  ['refused', 'http://api.tolvenar.test./', 'the service by another name'],
  ['refused', 'https://user@example.test/', 'a name in the address'],
  ['local', 'about:blank', 'nothing to load'],
  ['local', 'data:text/html,hi', 'content of its own'],
])('treats as %s %s: %s', (verdict, url) => {
  expect(verdictsOf(url)).toEqual(verdicts[verdict]);
});

it('knows no gateway and no share links without a valid preview domain', () => {
  const urls = ['https://3000-abc.preview.test/', 'https://s-abc.preview.test/'];
  const kinds = urls.map((url) => previewKindOf(url, { ...site, previewDomain: '' }));
  expect(kinds).toEqual(['external', 'external']);
});

describe('on this machine', () => {
  const local = { apiBase: 'http://127.0.0.1:4100', previewDomain: 'preview.localhost' };

  it.each([
    ['http://3000-abc.preview.localhost:4101/x', 'preview', true],
    ['https://3000-abc.preview.localhost/', 'external', false],
    ['http://s-abc.preview.localhost:4101/', null, false],
    ['http://127.0.0.1:3000/', 'external', false],
    ['http://0.0.0.0:3000/', 'external', false],
    ['http://127.0.0.1:4100/', 'preview', false],
    ['http://localhost:4100/', null, false],
    ['http://0.0.0.0:4100/', null, false],
    ['http://[::1]:4100/', null, false],
  ])('shows %s as %s, and in a frame: %s', (url, kind, isFramed) => {
    expect([previewKindOf(url, local), isFrameEmbeddableUrl(url, local)]).toEqual([kind, isFramed]);
  });
});

it('takes the test page for a preview in native views, never in a frame', () => {
  // The path asked for below differs from `/test.html`, so the match can't depend on the whole
  // address.
  const policy = { ...site, testUrl: 'http://localhost:5173/test.html' };
  expect(previewKindOf('http://localhost:5173/other', policy)).toBe('preview');
  expect(isAllowedFrameNavigation('http://localhost:5173/other', policy)).toBe(false);
});

describe('a navigation inside a native view', () => {
  // The same address can get opposite answers: a `blob:` address may fill a frame but not replace
  // the page. Text that doesn't parse must give `block`, not throw.
  it.each([
    { url: 'https://example.test/', frame: 'allow', main: 'external' },
    { url: 'https://s-abc.preview.test/', frame: 'block', main: 'external' },
    { url: 'mailto:someone@example.test', frame: 'block', main: 'external' },
    { url: 'file:///etc/passwd', frame: 'block', main: 'block' },
    { url: 'blob:https://example.test/1', frame: 'allow', main: 'block' },
    { url: 'no address', frame: 'block', main: 'block' },
  ])('to $url: frame $frame, page $main', ({ url, frame, main }) => {
    expect(nativeNavigation('preview', url, false, site)).toBe(frame);
    expect(nativeNavigation('preview', url, true, site)).toBe(main);
  });
});

// The long rows sit at the limits of DNS: a label may have 63 characters, and 126 × 2 + 2 = 254 is
// one more than a whole name may have. The last row would add a directive if it were put into a
// content security policy.
it.each([
  ['preview.test', true],
  ['a-1.preview.test', true],
  [`${'a'.repeat(63)}.test`, true],
  [`${'a'.repeat(64)}.test`, false],
  [`${'a.'.repeat(126)}ab`, false],
  ['test', false],
  ['', false],
  ['Preview.test', false],
  ['-a.test', false],
  ['a-.test', false],
  ['preview.test.', false],
  ['*.test; script-src *', false],
])('the preview domain "%s" is usable: %s', (domain, isUsable) => {
  expect(isPreviewBaseDomain(domain)).toBe(isUsable);
});

it('sends outside sites a user agent without the app’s name', () => {
  // The app's part has a space in its name and a suffix on its version; all of it must go, with
  // one adjoining space, to leave exactly `plain`.
  const agent = 'Mozilla/5.0 (X11) Tolvenar Cloud/1.2.3-beta Chrome/156.0.0.0 Safari/537.36';
  const plain = 'Mozilla/5.0 (X11) Chrome/156.0.0.0 Safari/537.36';
  expect(browserUserAgent(agent, 'Tolvenar Cloud')).toBe(plain);
  expect(browserUserAgent(plain, '')).toBe(plain);
});
