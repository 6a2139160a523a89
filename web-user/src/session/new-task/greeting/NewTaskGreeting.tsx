import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useShellSessions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { BrandGlyph, useDelayedFlag } from '#kit/ui/index.ts';
import './greeting.css';
import { greetingContext } from './greetingContext.ts';
import { GreetingHeading } from './GreetingHeading.tsx';
import { greetingScope, type GreetingContext } from './greetingMemory.ts';
import { useGreeting } from './useGreeting.ts';

/** How long the greeting waits for the choice of the project, rather than change with it. */
const CHOICE_WAIT_MS = 600;

export interface NewTaskGreetingProps extends Pick<GreetingContext, 'isWriting'> {
  /** The chosen project; null for none, absent while what was chosen last is still being read. */
  projectId: string | null | undefined;
}

/** Greets the user above the composer of a new task. */
export function NewTaskGreeting({ projectId, isWriting }: NewTaskGreetingProps) {
  const isLate = useDelayedFlag(projectId === undefined, CHOICE_WAIT_MS);
  const isWaiting = projectId === undefined && !isLate;
  return (
    <div className="nt-hero">
      <BrandGlyph size={44} />
      {isWaiting ? (
        <h1 aria-hidden>&nbsp;</h1>
      ) : (
        <Greeting projectId={projectId ?? null} isWriting={isWriting} />
      )}
    </div>
  );
}

function Greeting({ projectId, isWriting }: Pick<GreetingContext, 'projectId' | 'isWriting'>) {
  const { user, workspace } = useWorkspace();
  const sessions = useShellSessions();
  const unread = useStore(
    useAppServices().stores.sidebar,
    ({ unreadBySession }) => unreadBySession,
  );
  const scope = greetingScope(user.user_id, workspace.workspace_id);
  const context = useMemo(
    () => greetingContext({ scope, projectId, isWriting, sessions, unread }),
    [scope, projectId, isWriting, sessions, unread],
  );
  return <GreetingHeading selection={useGreeting(context)} />;
}
