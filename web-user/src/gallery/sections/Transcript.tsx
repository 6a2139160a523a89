/*
 * Runs a working session timeline against the local development service instead of sample data.
 * `Transcript` starts one app with its own token source and shares it through the providers.
 * `Sessions` chooses or creates a session, and `OpenSession` connects it to the timeline and the
 * message form. The service must be up, because both the token and the sessions come from it.
 */
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { useRef, useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { startApp } from '#start/startApp.ts';
import { createHostAuth } from '#app/platform/auth/hostAuth.ts';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { createServices } from '#app/services/createServices.ts';
import { useSessionConversation } from '#session/useSessionConversation.ts';
import type { TimelineHandle } from '#session/timeline/list/timelineHandle.ts';
import { Timeline } from '#session/timeline/Timeline.tsx';
import { Button, Input, Select } from '#kit/ui/index.ts';

const SAMPLES = ['s_orders', 's_notes', 's_review', 's_import', 's_hours', 's_outage', 's_caching'];

/** A real session of the local service. A word such as #plan in a message plays what it names. */
export default function Transcript() {
  // The app starts once, in the state initialiser; starting it in the render body would build new
  // services on every render.
  const [app] = useState(() => startSignedIn());
  return (
    <PlatformProvider platform={app.platform}>
      <AppServicesProvider value={app}>
        <Sessions app={app} />
      </AppServicesProvider>
    </PlatformProvider>
  );
}

function startSignedIn(): AppServices {
  const getToken = async () => {
    const answer = await fetch('/dev/v1/token', { method: 'POST', body: '{}' });
    return (await answer.json()) as KelvaneToken;
  };
  // Replaces only the `auth` of the platform. The same `auth` and `deviceId` then go to the
  // services, so the platform and the API calls share one sign-in.
  const platform = { ...definePlatform(), auth: createHostAuth({ getToken }) };
  const { auth, deviceId } = platform;
  return startApp({ services: createServices({ auth, deviceId }), platform, features: [] }).app;
}

function Sessions({ app }: { app: AppServices }) {
  // The query string as a whole is the session id: `?s_notes` opens `s_notes`, and no query opens
  // `s_orders`. It is read once, and choosing another session doesn't change the address.
  const [sessionId, setSessionId] = useState(() => location.search.slice(1) || 's_orders');
  const begin = async () => {
    const session = await app.api.call('session.CreateSession', {});
    // Switching waits until the service has returned the new id. If the call fails, the present
    // session stays open.
    setSessionId(session.session_id);
  };
  return (
    <div style={{ display: 'flex', flexDirection: 'column', height: 'calc(100vh - 120px)' }}>
      <div className="gal-line">
        <Select
          aria-label="Session"
          value={sessionId}
          options={SAMPLES.map((id) => ({ value: id, label: id }))}
          onChange={setSessionId}
        />
        <Button onClick={begin}>New</Button>
      </div>
      <OpenSession key={sessionId} sessionId={sessionId} />
    </div>
  );
}

/**
 * Its parent keys it by session id, so a change of session mounts it afresh, with an empty draft
 * and a new timeline handle.
 */
function OpenSession({ sessionId }: { sessionId: string }) {
  const { send, stop } = useSessionConversation(sessionId);
  const timeline = useRef<TimelineHandle>(null);
  const [text, setText] = useState('');
  return (
    <>
      <Timeline ref={timeline} sessionId={sessionId} />
      <form
        className="gal-line"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          // The send isn't awaited: the field clears and the timeline scrolls at once. `send`
          // still gets the full message, because `text` holds this render's value.
          void send(text);
          setText('');
          timeline.current?.scrollToEnd();
        }}
      >
        <Input aria-label="Message" value={text} onChange={({ target }) => setText(target.value)} />
        <Button type="submit">Send</Button>
        <Button onClick={() => void stop()}>Stop</Button>
      </form>
    </>
  );
}
