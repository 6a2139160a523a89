/*
 * Shows error notices from calls that fail and from fixed values. In the first group a button
 * picks a service or arms a fault, send makes the call, and the caught error becomes a notice in
 * the scope 'calls', which the region below the buttons displays. In the second group each Kind
 * reports one entry of KINDS in a scope of its own. Both groups share one NoticeProvider, so the
 * scopes are what keeps their notices apart.
 */
import { useState } from 'react';
import { TOPUP_HREF } from '#app/pageLinks.ts';
import {
  noticeFromError,
  NoticeProvider,
  NoticeRegion,
  useErrorNotice,
  usePushNotice,
  type ErrorNotice,
} from '#app/notices/index.ts';
import { createServices } from '#app/services/createServices.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import type { Services } from '#app/services/services.ts';
import { Button, useToast } from '#kit/ui/index.ts';

/** What the local service is told to do wrong, once. */
const FAILURES = {
  401: { code: 'UNAUTHENTICATED' },
  402: { code: 'ENTITLEMENT_REQUIRED' },
  403: { code: 'FORBIDDEN' },
  429: { code: 'RATE_LIMITED', retry_after: 5 },
  503: { code: 'UPSTREAM_UNAVAILABLE' },
  504: { status: 504, body: 'no answer' },
} as const;

/** One of each kind. */
const KINDS: readonly ErrorNotice[] = [
  { source: 'preview', target: 'localhost:5173', message: '' },
  { code: 'offline', message: '' },
  { status: 401, message: '' },
  { status: 402, message: '' },
  { status: 403, target: 'harbor-web', message: '' },
  { status: 413, target: 'recording.mov', message: '' },
  { status: 429, retryAfter: 600, message: '' },
  { status: 504, message: '' },
  { status: 503, message: '' },
  { message: 'Error: no space left on device' },
];

/**
 * Names both the call that send makes and the target of the fault, which have to agree for the
 * fault to meet the call.
 */
const OPERATION = 'tenant.GetClientVersions';

/**
 * The key is the status, or the index where there is none: the first two entries get 0 and 1, the
 * last gets 9. Two entries with the same status would collide.
 */
export default function Notices() {
  return (
    <NoticeProvider>
      <div className="gal-group">
        <h2>Failed calls</h2>
        <FailedCalls />
      </div>
      <div className="gal-group">
        <h2>Kinds</h2>
        <div className="gal-stack">
          {KINDS.map((notice, index) => (
            <Kind key={notice.status ?? index} notice={notice} />
          ))}
        </div>
      </div>
    </NoticeProvider>
  );
}

function FailedCalls() {
  const push = usePushNotice();
  const toast = useToast();
  const [service] = useState(createServices);
  // Points at a local port where no server is expected, so that the call fails without any answer.
  const [nobody] = useState(() => createServices({ apiBase: 'http://127.0.0.1:1' }));

  // Retrying runs the same closure with the same service. Only the first run is inside the try, so
  // a retry that fails rejects to its caller and pushes no second notice from here.
  async function send({ call }: Services): Promise<void> {
    const run = () => call(OPERATION, {}, { retry: false });
    try {
      await run();
    } catch (error) {
      // Actions are shown as a toast instead of being carried out; for 'topup' the toast holds the
      // link.
      push('calls', noticeFromError('send', error, uiErrorText(error)), {
        retry: run,
        act: (action) => toast(action === 'topup' ? TOPUP_HREF : action),
      });
    }
  }

  // The fault has to be in place before the call, hence the await. For 429 the body holds the
  // target, the code RATE_LIMITED and retry_after 5.
  async function sendInVain(fault: object): Promise<void> {
    const body = JSON.stringify({ target: OPERATION, ...fault });
    await fetch('/dev/v1/switches/fail', { method: 'POST', body });
    await send(service);
  }

  // Integer-like keys are listed in ascending order, so the buttons run from 401 to 504 wherever
  // an entry stands in FAILURES.
  return (
    <div className="gal-stack">
      <div className="gal-line">
        <Button onClick={() => void send(nobody)}>Offline</Button>
        {Object.entries(FAILURES).map(([name, fault]) => (
          <Button key={name} onClick={() => void sendInVain(fault)}>
            {name}
          </Button>
        ))}
      </div>
      <NoticeRegion scope="calls" />
    </div>
  );
}

/**
 * The scope is the notice as JSON: it stays the same between renders and differs as long as the
 * notices do. Retry does nothing but resolve after 1.5 seconds.
 */
function Kind({ notice }: { notice: ErrorNotice }) {
  const scope = JSON.stringify(notice);
  const toast = useToast();
  useErrorNotice(scope, notice, {
    handlers: { retry: () => new Promise((resolve) => setTimeout(resolve, 1500)), act: toast },
  });
  return <NoticeRegion scope={scope} />;
}
