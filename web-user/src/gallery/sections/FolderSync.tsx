/*
 * Shows the looks of a synced folder as a list, with one button for each dialog about it. The
 * looks are computed once from sample folders. The name of the open dialog is the only state; it
 * picks a function from a table, which gets the callback that closes it again. The conflict dialog
 * talks to a port that answers from fixed data.
 */
import type { ConflictDiff, SyncConflict } from '@qd/core/platform/sync.ts';
import { useState } from 'react';
import { ConflictDialog } from '#computer/folder-sync/conflicts/ConflictDialog.tsx';
import { FirstSyncDialog } from '#computer/folder-sync/first-sync/FirstSyncDialog.tsx';
import { SyncGlyph } from '#computer/folder-sync/state/SyncGlyph.tsx';
import { syncLook } from '#computer/folder-sync/state/syncLook.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';

/** Folders that are kept in step with the cloud: their states, their conflicts, the first upload. */
export default function FolderSync() {
  const t = useT();
  // Undefined means that no dialog is open. One name instead of a flag per dialog keeps two from
  // being open together.
  const [open, setOpen] = useState<keyof typeof DIALOGS>();
  return (
    <>
      {LOOKS.map((look) => (
        <p key={look.text.en}>
          <SyncGlyph {...look} /> {t(look.text)}
        </p>
      ))}
      {(Object.keys(DIALOGS) as (keyof typeof DIALOGS)[]).map((name) => (
        <Button key={name} onClick={() => setOpen(name)}>
          {name}
        </Button>
      ))}
      {open && DIALOGS[open](() => setOpen(undefined))}
    </>
  );
}

const folder = { syncFolderId: 'f1', projectId: 'p1' };
/**
 * The English text of a look serves as its React key, so two entries must not come out with the
 * same text.
 */
const LOOKS = [
  syncLook({ ...folder, openConflicts: 2, status: 'paused', pauseReason: 'conflict' }, undefined),
  syncLook({ ...folder, status: 'paused' }, undefined),
  syncLook({ ...folder, status: 'error' }, undefined),
  syncLook(folder, 'push'),
  syncLook(folder, 'pull'),
  syncLook(folder, undefined),
];

/**
 * `port` is declared further down. That works because it is read when a dialog is rendered, after
 * the module has loaded.
 */
const DIALOGS = {
  'first sync': (onClose: () => void) => (
    <FirstSyncDialog
      projectName="shop-notes"
      onStart={async () => {
        // Starting always rejects, so the dialog stays with a failed start.
        throw new Error('INVALID_ARGUMENT: 范围太大');
      }}
      onClose={onClose}
    />
  ),
  conflicts: (onClose: () => void) => (
    <ConflictDialog
      port={port}
      syncFolderId="f1"
      projectName="tea-shop"
      isPaused
      onClose={onClose}
    />
  ),
};

/**
 * The lines around `changed` are the same on both sides, so a comparison finds just the price and
 * the added `card` line.
 */
const menu = (...changed: string[]) =>
  [
    '{',
    '  "season": "spring",',
    '  "name": "Spring set",',
    ...changed,
    '  "teas": ["silver",',
  ].join('\n');
/**
 * `size` counts characters, not bytes. For the long keys below it is 4 + 4 × 50,000 = 200,004,
 * with `truncated` set.
 */
const text = (value: string, truncated = false) => ({
  ...{ exists: true, isBinary: false, size: value.length, truncated, text: value },
});
const picture = (size: number) => ({
  ...{ exists: true, isBinary: true, size, truncated: false, text: null },
});

const DIFFS: Readonly<Record<string, Partial<ConflictDiff>>> = {
  'src/menu/spring-set.json': {
    local: text(menu('  "price": 19.00,', '  "card": true,')),
    cloud: text(menu('  "price": 18.50,')),
  },
  'public/photos/silver-needle.jpg': {
    local: picture(421_888),
    cloud: null,
    cloudUnavailable: true,
  },
  'data/keys.txt': {
    local: text(`key=${'a1b2'.repeat(50_000)}`, true),
    cloud: text(`key=${'c3d4'.repeat(50_000)}`, true),
  },
};

/**
 * The last path has no entry in DIFFS, so asking for its diff fails. Only the first dot is
 * replaced: `spring-set.json` becomes `spring-set (cloud).json`.
 */
const conflicts = [...Object.keys(DIFFS), 'docs/opening-hours.md'].map((path): SyncConflict => ({
  ...{ conflictId: path, syncFolderId: 'f1', projectId: 'p1', path, copySide: 'cloud' },
  ...{ copyPath: path.replace('.', ' (cloud).'), isBinary: false, status: 'open', createdAt: '' },
}));

const port = {
  conflicts: async () => conflicts,
  async conflictDiff(id: string) {
    // The entry is spread last, so the photo's `cloudUnavailable: true` wins over the default.
    const diff = DIFFS[id];
    if (!diff) throw new Error('CONFLICT_ON_OTHER_DEVICE: 冲突在另一台电脑上');
    return { path: id, isBinary: false, cloudUnavailable: false, ...diff } as ConflictDiff;
  },
  // Returns the first conflict whichever one was resolved, and leaves the list as it is.
  resolveConflict: async () => conflicts[0]!,
};
