import { NavLink } from 'react-router';
import { useSessionTitle } from '#app/sessions/index.ts';
import { useShell } from '#app/shell/index.ts';
import { byNewest, listedSessions, uniqueSessions } from '#app/shell/sessionLists.ts';

/** Ways to the newest chats. */
export function RecentChats() {
  const { sessions } = useShell();
  const titleOf = useSessionTitle();
  const chats = uniqueSessions(listedSessions(sessions)).toSorted(byNewest).slice(0, 30);
  return (
    <nav className="sb-recent">
      {chats.map((session) => (
        <NavLink key={session.session_id} to={`/sessions/${session.session_id}`}>
          {titleOf(session)}
        </NavLink>
      ))}
    </nav>
  );
}
