/** An event that is sent but not stored. */
export interface PassingEvent {
  type: string;
  payload: unknown;
}

/** What the payloads of written text have in common. */
interface Piece {
  message_id?: string;
  text?: string;
  /** Adds to what was sent before. */
  delta?: boolean;
  status?: string;
}

/** What an agent is writing at this moment, put together from the pieces that it sends. */
export interface Drafts {
  /** Takes note of what is sent. */
  send: (event: PassingEvent) => void;
  /** Takes note of what is stored, and so no longer a draft. */
  store: (event: PassingEvent) => void;
  /** Each draft as one event, for those who begin to listen in the middle. */
  list: () => PassingEvent[];
}

export function createDrafts(): Drafts {
  const drafts = new Map<string, PassingEvent>();
  const keyOf = (type: string, { message_id: id }: Piece) => id && `${type} ${id}`;

  return {
    send({ type, payload }) {
      const piece = payload as Piece;
      const key = keyOf(type, piece);
      if (!key) return;
      if (piece.text === undefined) {
        drafts.delete(key);
        return;
      }
      const before = piece.delta ? (drafts.get(key)?.payload as Piece | undefined) : undefined;
      const text = (before?.text ?? '') + piece.text;
      drafts.set(key, { type, payload: { ...piece, text, delta: false } });
    },
    store({ type, payload }) {
      const piece = payload as Piece;
      const key = keyOf(type, piece);
      if (key) drafts.delete(key);
      // Nobody goes on with what a stopped turn leaves.
      if (piece.status?.startsWith('turn_')) drafts.clear();
    },
    list: () => [...drafts.values()],
  };
}
