import { useT } from '#kit/text/useT.ts';
import { fallbackRowRenderer } from '../../timeline/rows/fallbackRowRenderer.tsx';
import type { RowProps, RowRendererMap } from '../../timeline/rows/rowRenderer.ts';
import { MailRequestCard } from '../cards/MailRequestCard.tsx';

const tables = new Map<string, RowRendererMap>();

/** Draws the requests in a session's timeline. The table stays the same, and so do the rows. */
export function approvalRowRenderers(sessionId: string): RowRendererMap {
  let table = tables.get(sessionId);
  if (!table) {
    table = { approval: ({ row }) => <ApprovalRow sessionId={sessionId} row={row} /> };
    tables.set(sessionId, table);
  }
  return table;
}

/** No dock shows an e-mail, so it is answered here. */
function ApprovalRow({ sessionId, row }: { sessionId: string } & RowProps<'approval'>) {
  const t = useT();
  const { approval, resolved } = row;
  const isOpenMail = approval.kind === 'permission' && approval.action && !resolved;
  if (isOpenMail) return <MailRequestCard sessionId={sessionId} approval={approval} />;
  return fallbackRowRenderer(row, t);
}
