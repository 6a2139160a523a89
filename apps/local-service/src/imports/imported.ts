import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionImportErrorReason } from '@qd/contracts/sessionImport.ts';

/** What a file tells about a session that took place elsewhere. */
export interface ImportedSession {
  /** The tool in which it took place, and its id there. */
  source: 'claude_code' | 'codex' | 'tolvenar';
  original_session_id?: string;
  title?: string;
  harness?: string;
  events: ImportedEvent[];
}

export type ImportedEvent = Omit<PersistedEvent, 'session_id'>;

/** The file can't become a chat. */
export class ImportFault extends Error {
  override name = 'ImportFault';
  readonly reason: SessionImportErrorReason;
  /** The chat that an earlier import of the same session made. */
  readonly sessionId: string | undefined;

  constructor(
    reason: SessionImportErrorReason,
    options: ErrorOptions & { sessionId?: string } = {},
  ) {
    super(reason, options);
    this.reason = reason;
    this.sessionId = options.sessionId;
  }
}
