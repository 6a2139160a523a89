/*
 * Shows the state of a project's folder as a button, with a popover for details and for the choice
 * of mode. The look comes from useSyncLook, and without one nothing is drawn. What a click does
 * depends on conflicts: with open ones it leads straight to resolving them, otherwise it toggles
 * the popover. Resolving and the settings are reached over the bus, so this component needs none
 * of their code.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton, MenuItem, MenuSeparator, Popover, useToast } from '#kit/ui/index.ts';
import { loadProjectName, thisProjectText } from '../../projectName.ts';
import { ProjectSyncMode } from '../options/ProjectSyncMode.tsx';
import { SyncGlyph } from './SyncGlyph.tsx';
import './syncState.css';
import { useSyncLook } from './useSyncLook.ts';

const texts = {
  status: { zh: '同步状态', en: 'Sync status' },
  resolve: { zh: '{text} · 点击处理', en: '{text} · click to resolve' },
  here: { zh: '这台电脑', en: 'This computer' },
  cloud: { zh: '云端 · {name}', en: 'Cloud · {name}' },
  settings: { zh: '同步设置', en: 'Sync settings' },
} satisfies Record<string, TextPair>;

/** How a project's folder here is kept in step, with the choice of how that happens. */
export function SyncStatus({ projectId }: { projectId: string }) {
  const t = useT();
  const { api, bus } = useAppServices();
  const toast = useToast();
  // The popover is anchored to this button through the ref.
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const shown = useSyncLook(projectId);
  const folderName = shown?.folder.displayName;
  // The name is asked for only while the popover is open. Until an answer is there, the folder's
  // display name stands in, or the general wording if that is missing or empty.
  const { data: name = folderName || t(thisProjectText) } = useAsyncData(
    async () => (isOpen ? loadProjectName(api, projectId, folderName) : undefined),
    [api, projectId, isOpen, folderName],
  );
  // This must stay below the hooks, since a look can come and go between renders and the order of
  // hooks may not change.
  if (!shown) return null;
  const { folder, look } = shown;
  const text = t(look.text);
  // A missing count is taken as 0, so only a known conflict changes what the click does.
  const hasConflicts = (folder.openConflicts ?? 0) > 0;

  /** The dialog gives the focus back to the button. */
  function resolveConflicts(): void {
    setIsOpen(false);
    // The dialog's code is loaded on demand and may fail to arrive; the popover is closed by then,
    // so a toast carries the error.
    bus.call('sync.openConflicts', { projectId }).catch((error: unknown) => {
      toast(uiErrorText(error), { error: true });
    });
  }

  function openSettings(): void {
    setIsOpen(false);
    // The paneId has to match the id under which registerSync registers the settings pane.
    bus.call('settings.open', { paneId: 'sync' }).catch(() => {
      // The user is still where they were, and can try again.
    });
  }

  // With two open conflicts the label gains “click to resolve” and a click calls resolveConflicts;
  // with none the label is the plain state and a click opens or closes the popover.
  return (
    <>
      <IconButton
        ref={button}
        size="sm"
        icon={<SyncGlyph {...look} />}
        label={hasConflicts ? t(texts.resolve, { text }) : text}
        tip="up"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => (hasConflicts ? resolveConflicts() : setIsOpen(!isOpen))}
      />
      <Popover
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        label={t(texts.status)}
        side="up"
        className="sync-pop"
      >
        <div className="sync-pop-h">
          <SyncGlyph {...look} />
          <span className="tx">
            <b className="cut">{name}</b>
            <small>{text}</small>
          </span>
        </div>
        <MenuSeparator />
        <ul className="sync-pop-r">
          <li>
            <Icon name="computer" size={14} />
            <span className="cut">
              {folder.localLabel ? <bdi>{`…/${folder.localLabel}`}</bdi> : t(texts.here)}
            </span>
          </li>
          <li>
            <Icon name="cloud" size={14} />
            <span className="cut">{t(texts.cloud, { name })}</span>
          </li>
        </ul>
        <MenuSeparator />
        <ProjectSyncMode projectId={projectId} />
        <MenuSeparator />
        <MenuItem
          icon={<Icon name="settings" />}
          role={undefined}
          tabIndex={0}
          onSelect={openSettings}
        >
          {t(texts.settings)}
        </MenuItem>
      </Popover>
    </>
  );
}
