import { useLocation, useNavigate } from 'react-router';
import { AccountPane } from './AccountPane.tsx';

/** Before the id of a source of models whose sheet a link opens. */
const SOURCE_PREFIX = 'byok:';

/** The account, opened where a link leads: to a part of it, or to a source of models. */
export function LinkedAccountPane({ anchor = '' }: { anchor?: string | undefined }) {
  const navigate = useNavigate();
  const { state } = useLocation();
  const isSource = anchor.startsWith(SOURCE_PREFIX);

  // The sheet of a source that was closed doesn't come back with the page.
  const forgetAnchor = () => void navigate({ search: '' }, { replace: true, state });

  return isSource ? (
    <AccountPane editByok={anchor.slice(SOURCE_PREFIX.length)} onEditByokDone={forgetAnchor} />
  ) : (
    <AccountPane scrollTo={anchor || undefined} />
  );
}
