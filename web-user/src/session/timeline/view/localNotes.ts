import type { LocalNote } from '@qd/core/stores/approvals.ts';
import type { StatusRow, TimelineRow } from '@qd/core/timeline/rows.ts';

/**
 * Puts the notes that exist only on this computer behind the rows that they follow. Call the answer
 * with the rows of each render: the same note gives the same row.
 */
export function createLocalNotes(): (
  rows: readonly TimelineRow[],
  notes: readonly LocalNote[],
) => readonly TimelineRow[] {
  const built = new Map<string, StatusRow>();

  function rowOf({ id, msg }: LocalNote, turnId: string): StatusRow {
    const cacheKey = `${id}\0${turnId}`;
    const known = built.get(cacheKey);
    if (known?.msg === msg) return known;

    const row: StatusRow = {
      key: `local-note:${id}`,
      kind: 'status',
      turnId,
      variant: 'notice',
      tone: 'info',
      icon: 'info',
      text: msg.zh,
      msg,
    };
    built.set(cacheKey, row);
    return row;
  }

  return (rows, notes) => {
    if (notes.length === 0) return rows;
    const places = notes.map((note) => {
      const at = rows.findLastIndex(({ seq }) => seq !== undefined && seq <= note.afterSeq) + 1;
      const neighbour = rows[at - 1] ?? rows[at];
      return { at, row: rowOf(note, neighbour?.turnId ?? '') };
    });

    const result = [...rows];
    // From the back, so that the places before stay right. Notes of one place keep their order.
    for (const { at, row } of places.toSorted((a, b) => a.at - b.at).toReversed()) {
      result.splice(at, 0, row);
    }
    return result;
  };
}
