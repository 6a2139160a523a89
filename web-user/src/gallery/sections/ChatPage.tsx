import { ContextRing } from '#session/session-page/context-ring/ContextRing.tsx';
import { MessageEditor } from '#session/session-page/transcript/MessageEditor.tsx';
import { StopTurnError } from '#session/conversation/turnStopper.ts';

const WINDOW = 200_000;

/** How full a chat's context is, and the editor of sent messages. The second one never gets its turn to stop. */
export default function ChatPage() {
  return (
    <>
      <div className="gal-line">
        <ContextRing />
        <ContextRing used={12_345} />
        {[0.001, 0.4, 0.8, 1].map((share) => (
          <ContextRing key={share} used={share * WINDOW} max={WINDOW} />
        ))}
      </div>
      {[false, true].map((interrupts) => (
        <MessageEditor
          key={String(interrupts)}
          text="Retry uploads after a dropped connection"
          draftKey={`gallery|${interrupts}`}
          interrupts={interrupts}
          onStopForEdit={() => Promise.reject(new StopTurnError('Couldn’t stop this turn'))}
          onSubmit={async () => undefined}
          onClose={() => undefined}
          onLeave={() => undefined}
        />
      ))}
    </>
  );
}
