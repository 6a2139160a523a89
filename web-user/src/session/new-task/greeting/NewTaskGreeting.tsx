import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useShell } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { BrandGlyph } from '#kit/ui/index.ts';
import './greeting.css';
import { greetingContext } from './greetingContext.ts';
import { GreetingHeading } from './GreetingHeading.tsx';
import { greetingScope } from './greetingMemory.ts';
import { useGreeting } from './useGreeting.ts';

export interface NewTaskGreetingProps {
  /** The chosen project; null for none. */
  projectId?: string | null;
  /** The composer holds something. */
  busy: boolean;
}

/** Greets the user above the composer of a new task. */
export function NewTaskGreeting({ projectId = null, busy }: NewTaskGreetingProps) {
  const { user, workspace } = useWorkspace();
  const { sessions } = useShell();
  const unread = useStore(
    useAppServices().stores.sidebar,
    ({ unreadBySession }) => unreadBySession,
  );
  const scope = greetingScope(user.user_id, workspace.workspace_id);
  const context = useMemo(
    () => greetingContext({ scope, projectId, busy, sessions, unread }),
    [scope, projectId, busy, sessions, unread],
  );
  const selection = useGreeting(context);
  return (
    <div className="nt-hero">
      <BrandGlyph size={44} />
      <GreetingHeading selection={selection} />
    </div>
  );
}
