import type { RowRendererMap } from '../../timeline/index.ts';
import { ApprovalRow } from './ApprovalRow.tsx';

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
