/*
 * Drives the whole pane against a service held in memory, with a clock that moves only when a test
 * says so. A test puts accounts into the service's grants, then lets time pass until the pane asks
 * for the list, or emits the result that the desktop app would bring back. Calls and opened pages
 * are recorded, and the outcome is read from the dialog, the toasts and the rows, in English.
 */
import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import type { ErrorCode } from '@qd/contracts/common.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { act, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ConnectorResult } from '#app/settings-bridge/index.ts';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { ConnectorsPane } from './ConnectorsPane.tsx';

const PAGE = 'https://accounts.example/authorize?attempt=1';
/**
 * The Gmail grant below has this scope unless a test overrides it. A read_send grant with an empty
 * scope list is shown as sending only.
 */
const READING = 'https://www.googleapis.com/auth/gmail.readonly';
/**
 * Tests pick Connect buttons by index, so the order of rows counts: with no grants, GitHub is 0,
 * Gmail 1, Notion 2 and Figma 3. The summaries are a pair, absent or a plain string, so that each
 * form gets rendered.
 */
const CATALOG = [
  { provider: 'github', name: 'GitHub', group: 'code', summary: { en: 'Code' } },
  { provider: 'gmail', name: 'Gmail', group: 'mail' },
  { provider: 'notion', name: 'Notion', group: 'app', summary: { en: 'Pages' } },
  { provider: 'figma', name: 'Figma', group: 'app', summary: 'Designs' },
];
/**
 * The given fields are spread last and so replace the defaults.
 */
const github = (fields: Partial<ConnectorGrant> = {}): ConnectorGrant => ({
  ...{ connector_ref: 'c1', provider: 'github', status: 'active', account_login: 'ann', ...fields },
});
const gmail = (fields: Partial<ConnectorGrant> = {}): ConnectorGrant => ({
  ...{ connector_ref: 'c2', provider: 'gmail', status: 'active', account_email: 'ann@tea.example' },
  ...{ scope_tier: 'read_send', granted_scopes: [READING], ...fields },
});
const notion = github({ connector_ref: 'c3', provider: 'notion', account_login: 'Tea' });
/**
 * Gives back an answer that throws when it is called, not when the test sets it up.
 */
const refuse = (code: ErrorCode) => () => {
  throw new ApiError(code, 'Not now', 400);
};

type Answers = Record<string, (body: Record<string, unknown>) => unknown>;

/** The pane in the desktop app, or in a browser, to which no authorization leads back. */
async function openPane(options: { grants?: object[]; answers?: Answers; inBrowser?: true } = {}) {
  // The list answer reads this object anew at each call, so assigning to service.grants changes
  // what the next poll finds.
  const service = { grants: options.grants ?? [] };
  const opened: string[] = [];
  const calls: object[] = [];
  const results = createListeners<ConnectorResult>();
  const start = () => ({ authorize_url: PAGE, expires_at: 'soon' });
  // A test's own answers come last and replace these. An operation that isn't listed resolves to
  // undefined.
  const answers: Answers = {
    'connector.ListGrants': () => ({ grants: service.grants }),
    'connector.ListConnectorCatalog': () => ({ entries: CATALOG }),
    'connector.StartGithubConnect': start,
    'connector.StartGmailConnect': start,
    'connector.StartConnect': start,
    ...options.answers,
  };
  const env = {
    // Being async, it turns an answer that throws into a rejected promise, as a failed request
    // would be.
    async call(operation: string, body: Record<string, unknown> = {}) {
      calls.push({ operation, ...body });
      return answers[operation]?.(body);
    },
    onConnectorsChanged: () => {},
    openExternal: (url: string) => opened.push(url),
    connectorOAuth: options.inBrowser ? undefined : { client: 'desktop', onResult: results.add },
  };
  const { unmount } = render(
    <SettingsEnvProvider value={env as unknown as SettingsEnv}>
      <ToastProvider>
        <ConnectorsPane focus="github" />
      </ToastProvider>
    </SettingsEnvProvider>,
  );
  // Lets the first loads settle, so that a test begins with the rows in view.
  await pass(0);
  return {
    ...{ service, opened, unmount },
    // Empties the record as it returns it, so each take holds just the calls since the one before.
    takeCalls: () => calls.splice(0),
    /** The user comes back from the browser. */
    comeBack: (result: ConnectorResult) => act(async () => results.emit(result)),
  };
}

/**
 * The async form also runs the promises between timers, and act flushes the renders that they
 * cause.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * The index counts buttons of the same name in document order, so it shifts when a row goes from
 * Connect to Manage.
 */
const press = (name: string, index = 0) =>
  act(async () => screen.getAllByRole('button', { name })[index]!.click());
/**
 * An empty string means that no dialog is open.
 */
const dialog = () => screen.queryByRole('dialog')?.textContent ?? '';
/** Every toast that is in view. */
const toasts = () => [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent);
const listed = { operation: 'connector.ListGrants' };

beforeEach(() => {
  initI18n({ initial: 'en' });
  // Must come before the pane renders, or its timers would run on the real clock.
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it('connects GitHub once, though the list and the way back both tell of it', async () => {
  const { service, opened, takeCalls, comeBack } = await openPane();
  takeCalls();
  await press('Connect');
  expect(takeCalls()).toEqual([{ operation: 'connector.StartGithubConnect', client: 'desktop' }]);
  expect(opened).toEqual([PAGE]);
  expect(dialog()).toContain('accounts.example/authorize?attempt=1');

  // The grants are still empty here, so the dialog has to go on waiting. The next 2500 ms bring
  // the account.
  await pass(2500);
  expect(dialog()).toContain('Finish authorizing in your browser');
  service.grants = [github()];
  await pass(2500);
  expect([dialog(), toasts()]).toEqual(['', ['Connected GitHub · ann']]);

  takeCalls();
  // The list has already ended the attempt. The late result may load the list once more but must
  // not add a second toast.
  await comeBack({ provider: 'github', status: 'connected' });
  expect(toasts()).toHaveLength(1);
  expect(takeCalls()).toEqual([listed]);
  // A silent minute shows that the polling has stopped.
  await pass(60_000);
  expect(takeCalls()).toEqual([]);
});

it('waits for another state of a grant that is there already', async () => {
  const expired = github({ status: 'needs_reauth', account_login: 'old' });
  // In a browser no result comes back, so only the list can tell that the account works again.
  const { service } = await openPane({ grants: [expired], inBrowser: true });
  expect(screen.getByText(/Reconnect so cloud tasks can access your repos/)).toBeVisible();
  await press('Reconnect');
  // The expired grant is listed all this time. Its mere presence must not pass for a success.
  await pass(5000);
  expect(dialog()).toContain('Finish');
  // The old account stays in the list, in front of the one that works.
  service.grants = [expired, github({ connector_ref: 'new' })];
  await pass(2500);
  expect([dialog(), toasts()]).toEqual(['', ['Connected GitHub · ann']]);
  // With both grants listed, the row has to follow the active one.
  expect(screen.queryByText('Authorization expired')).toBeNull();
});

it('says why GitHub wasn’t connected, and takes a success that comes later', async () => {
  const { service, comeBack, opened } = await openPane();
  // Expected twice: after a denial on GitHub and after Cancel in the dialog.
  const cancelled = 'You cancelled on GitHub. Open the authorization page to try again.';
  await press('Connect');
  await comeBack({ provider: 'github', status: 'error', reason: 'access_denied' });
  expect(dialog()).toContain(cancelled);

  await press('Try again');
  // The wait ends after ten minutes at the latest, with a text that differs from the one for a
  // denial.
  await pass(10 * 60_000);
  expect(dialog()).toContain('The authorization page expired. Open the page to try again.');

  await press('Try again');
  await press('Reopen browser');
  // Connect, two times Try again and Reopen browser make four pages.
  expect(opened).toHaveLength(4);
  await comeBack({ provider: 'github', status: 'error', reason: 'finish_rejected' });
  expect(dialog()).toContain('the account that started connecting). Open the page');

  await press('Try again');
  await press('Cancel');
  expect(dialog()).toContain(cancelled);
  // The user may finish in the browser after pressing Cancel here. The success still closes the
  // failed dialog and gives its toast.
  service.grants = [github()];
  await comeBack({ provider: 'github', status: 'connected' });
  expect([dialog(), toasts()]).toEqual(['', ['Connected GitHub · ann']]);
});

it('connects several apps at a time, each in its row', async () => {
  const { service, takeCalls, comeBack, opened } = await openPane({ grants: [github()] });
  takeCalls();
  // GitHub is connected, so the buttons are those of Gmail, Notion and Figma, at 0, 1 and 2.
  const connect = screen.getAllByRole('button', { name: 'Connect' });
  // All three clicks fall into one act, before a new render could lock a button. The second click
  // on Notion must start nothing, which leaves two calls.
  await act(async () => {
    connect[1]!.click();
    connect[1]!.click();
    connect[2]!.click();
  });
  expect(takeCalls()).toEqual(
    ['notion', 'figma'].map((provider) => ({
      ...{ operation: 'connector.StartConnect', provider, client: 'desktop' },
    })),
  );
  expect(screen.getAllByText('Waiting…')).toHaveLength(2);
  // The browser may have blocked the page.
  await press('Reopen browser');
  // Two starts and one reopening make three pages. With fewer, at(-3) would be undefined and the
  // check would fail.
  expect(opened.at(-1)).toBe(opened.at(-3));

  service.grants = [github(), notion];
  await pass(2500);
  // Two apps are waiting, yet one request for the list serves both.
  expect(takeCalls()).toEqual([listed]);
  expect(toasts()).toContain('Connected Notion · Tea');
  // Long enough for Notion's toast to go, so that Figma's error stands alone below.
  await pass(5000);
  // A reason that the pane has no words for must still give a whole sentence.
  await comeBack({ provider: 'figma', status: 'error', reason: 'new_reason' });
  expect(toasts()).toEqual([
    'Couldn’t connect Figma: The connection wasn’t completed (server error).',
  ]);

  // Notion is connected by now, so index 1 is Figma, after Gmail.
  await press('Connect', 1);
  await pass(10 * 60_000);
  expect(toasts()).toEqual(['Figma authorization wasn’t completed. You can connect again.']);
  expect(screen.queryByText('Waiting…')).toBeNull();
});

it('opens no page any more after the user has cancelled', async () => {
  // Held open by the test, so that the answer to the first attempt can arrive after its
  // cancellation.
  const page = Promise.withResolvers<object>();
  const { opened } = await openPane({
    answers: { 'connector.StartGmailConnect': () => page.promise },
  });
  await press('Connect', 1);
  await press('Authorize with Google');
  await press('Cancel');
  expect(dialog()).toBe('');
  await press('Connect', 1);
  // The late answer meets a picker that was opened anew. It must neither open a page nor disturb
  // that picker, whose button has to stay usable.
  await act(async () => page.resolve({ authorize_url: PAGE, expires_at: 'soon' }));
  expect([opened, dialog()]).toEqual([[], expect.stringContaining('Connect Gmail')]);
  expect(screen.getByRole('button', { name: 'Authorize with Google' })).toBeEnabled();
});

it('lets the user choose what Gmail may be used for', async () => {
  const { service, takeCalls } = await openPane({ grants: [github()] });
  takeCalls();
  await press('Connect');
  // Only the start is matched, as the radio's accessible name may go on after the title.
  await act(async () => screen.getByRole('radio', { name: /^Send only/ }).click());
  await press('Authorize with Google');
  expect(takeCalls()).toEqual([
    { operation: 'connector.StartGmailConnect', client: 'desktop', scope_tier: 'send_only' },
  ]);
  await press('Cancel');
  expect(dialog()).toContain('Authorization was cancelled or expired. Open the page to try again.');
  await press('Open again');
  // The retry has to carry the tier chosen before, though the picker isn't shown again.
  expect(takeCalls()).toMatchObject([{ scope_tier: 'send_only' }]);
  service.grants = [github(), gmail({ scope_tier: 'send_only', granted_scopes: [] })];
  await pass(2500);
  expect(toasts()).toEqual(['Connected Gmail · ann@tea.example']);
  expect(screen.getByText(/Connected · ann@tea.example · Send only/)).toBeVisible();
});

// Unknown scopes (undefined) leave read_send as it is, while a known but empty list means that
// only sending was granted.
it.each([
  { grant: {}, shows: /· Read and send$/ },
  { grant: { granted_scopes: undefined }, shows: /· Read and send$/ },
  { grant: { granted_scopes: [] }, shows: /· Send only.*Google granted send access only/ },
  {
    grant: { status: 'needs_reauth' },
    shows: /^Authorization expired · ann.*may have been revoked/,
  },
])('shows of a Gmail account with $grant $shows', async ({ grant, shows }) => {
  await openPane({ grants: [gmail(grant)] });
  const row = screen.getByText('Gmail').closest('.srow')!;
  expect(row.querySelector('small')!.textContent).toMatch(shows);
});

it('offers GitHub and Gmail where the service has no list, and says what it doesn’t offer', async () => {
  // As the catalog's answer it leads to the built-in list without an alert. As the answer to a
  // start it gives the coming soon banner and no dialog.
  const missing = refuse('NOT_IMPLEMENTED');
  await openPane({
    answers: {
      'connector.ListConnectorCatalog': missing,
      'connector.StartGithubConnect': missing,
      'connector.StartGmailConnect': refuse('UPSTREAM_UNAVAILABLE'),
    },
  });
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByText('Repo access, pushing branches and opening PRs')).toBeVisible();
  await press('Connect');
  expect([dialog(), screen.getByText('Coming soon').closest('[role=status]')]).toEqual([
    '',
    expect.any(Element),
  ]);
  // GitHub is still unconnected, so Gmail's button is at 1. Its other error code leads to a failed
  // dialog and a toast instead of the banner.
  await press('Connect', 1);
  await press('Authorize with Google');
  expect(dialog()).toContain('Authorization not completed');
  expect(toasts()).toEqual(['Not now']);
});

it('loads the accounts again when that has failed', async () => {
  let isDown = true;
  // Reads isDown at each call, so the retry succeeds once the flag has changed.
  const list = () => (isDown ? refuse('INTERNAL')() : { grants: [github(), notion] });
  await openPane({ answers: { 'connector.ListGrants': list } });
  expect(screen.getByRole('alert').textContent).toContain('Not now');
  expect(screen.queryByText('Connected apps')).toBeNull();
  isDown = false;
  await press('Retry');
  expect([screen.queryByRole('alert'), screen.getByText('Connected · Tea')]).toEqual([
    null,
    expect.any(Element),
  ]);
});

it('asks for nothing more when the user has left', async () => {
  const { takeCalls, unmount } = await openPane();
  // Starts an attempt for Notion, so that there is polling for the unmount to stop.
  await press('Connect', 2);
  takeCalls();
  unmount();
  await pass(60_000);
  expect(takeCalls()).toEqual([]);
});
