import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session, SessionShare } from '@qd/contracts/session.ts';
import type { SessionPackageManifest } from '@qd/contracts/sessionImport.ts';
import type { Uploads } from '../http/uploads.ts';
import { ServiceError, sessionOf, type OperationHandlers } from '../operation.ts';
import { zip } from '../zip.ts';

/** Packs a chat into a file that this service, and others like it, take in again. */
export const sessionShareHandlers = (uploads: Uploads) =>
  ({
    async 'session.ExportSessionShare'(params, context): Promise<SessionShare> {
      const { session, events } = sessionOf(params, context);
      if (session.kind === 'system_repair' || session.surface === 'assistant') {
        throw new ServiceError('FORBIDDEN');
      }
      const told = events.filter(({ superseded_by_seq }) => !superseded_by_seq);
      const archive = zip({
        'manifest.json': JSON.stringify(manifestOf(session, told)),
        'events.jsonl': told.map((event) => `${JSON.stringify(event)}\n`).join(''),
      });
      const filename = `${fileNameOf(session)}.cshare`;
      const id = await uploads.keep({ name: filename, content_type: 'application/zip' }, archive);
      return { filename, download_url: uploads.addressOf(context.origin, id) };
    },
  }) satisfies OperationHandlers;

function manifestOf(session: Session, events: readonly PersistedEvent[]): SessionPackageManifest {
  const { session_id, title, harness, model, created_at, last_activity_at } = session;
  return {
    version: 1,
    source: 'tolvenar',
    session_id,
    title,
    harness,
    model,
    created_at,
    last_active_at: last_activity_at,
    counts: { messages: events.filter(({ type }) => type === 'message').length },
  };
}

/** The title without what some systems refuse in file names. */
function fileNameOf({ title = '', session_id }: Session): string {
  return title.replaceAll(/[\p{Cc}<>:"/\\|?*]+/gu, ' ').trim() || session_id;
}
