/*
 * Creates, finds and ends the links that open a project's site or file, kept as rows of the
 * state's `shares` table. `create` hands the host name back beside the row, because the row holds
 * only the name's hash; `find` hashes the name it is given and looks for that hash. Expiry is
 * worked out on each read from `expires_at` and the state's clock, and is not written back.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { Share, ShareScope } from '@qd/contracts/share.ts';
import type { ServiceState } from '../state.ts';
import { lettersAndDigits, type Shown } from './previewNames.ts';

/** A share as it is kept: of its token there is only a hash. */
export interface StoredShare extends Omit<Share, 'share_url'> {
  project_id: string;
  /** Where a site's link begins. */
  path: string;
  token_hash?: string;
}

export interface NewShare {
  project_id: string;
  kind: Share['kind'];
  target: Share['target'];
  path: string;
  scope: ShareScope;
  days: number;
}

export type Shares = ReturnType<typeof createShares>;

const DAY_MS = 24 * 60 * 60_000;

export function createShares(state: ServiceState) {
  const rows = state.table<StoredShare>('shares');

  /** The name of the share's host is its token, and is never told again. */
  function create({ days, ...fields }: NewShare): { share: StoredShare; name: string } {
    // The prefix lets `find` turn away other names before it hashes anything.
    const name = `s-${lettersAndDigits(randomBytes(32).toString('hex'))}`;
    const share: StoredShare = {
      ...fields,
      share_id: `shr_${randomUUID()}`,
      status: 'active',
      expires_at: new Date(state.now() + days * DAY_MS).toISOString(),
      token_hash: hashOf(name),
    };
    rows.set(share.share_id, share);
    return { share, name };
  }

  function find(name: string): StoredShare | undefined {
    if (!name.startsWith('s-')) return undefined;
    const hash = hashOf(name);
    const found = [...rows.values()].find(({ token_hash }) => token_hash === hash);
    return found && withStatus(found);
  }

  /** Time ends a share without anybody's doing. */
  function withStatus(share: StoredShare): StoredShare {
    // A share is over at the very millisecond of `expires_at`, not one later.
    const isOver = Date.parse(share.expires_at) <= state.now();
    // A revoked share stays revoked after its date has passed.
    const canExpire = share.status === 'active' || share.status === 'paused';
    return isOver && canExpire ? { ...share, status: 'expired' } : share;
  }

  return {
    create,
    find,
    get(shareId: string): StoredShare | undefined {
      const found = rows.get(shareId);
      return found && withStatus(found);
    },
    hasActive: () => [...rows.values()].some((share) => withStatus(share).status === 'active'),
    /** The newest first. */
    of: (projectId: string): StoredShare[] =>
      [...rows.values()]
        .filter(({ project_id }) => project_id === projectId)
        .map(withStatus)
        .toReversed(),
    revoke(share: StoredShare): StoredShare {
      // The row is replaced by a copy under the same id, so the object passed in keeps its old
      // status.
      const revoked: StoredShare = { ...share, status: 'revoked' };
      rows.set(share.share_id, revoked);
      return revoked;
    },
  };
}

/**
 * The target is stored without a tag of its own, so `kind` decides whether it is read as a port or
 * as a path.
 */
export function sharedBy({ project_id: projectId, kind, target }: StoredShare): Shown {
  return kind === 'site'
    ? { kind, projectId, port: Number(target), isFramed: false }
    : { kind, projectId, path: String(target) };
}

/** What clients see of it. */
export function shownShare(share: StoredShare): Share {
  // Fields are picked by name, so `project_id`, `path` and `token_hash` don't leave with the
  // answer.
  const { share_id, kind, target, scope, status, expires_at } = share;
  return { share_id, kind, target, scope, status, expires_at };
}

function hashOf(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}
