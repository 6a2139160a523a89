/*
 * Offers the actions on the tab in view that have no button in the bar: opening its address
 * outside, copying it, full screen, and closing this tab or the others. Only the open state of the
 * menu lives here; closing the others goes straight to the preview store, while the remaining
 * actions on tabs and window come from the panel, which may have to hide itself afterwards.
 */
import { useRef, useState } from 'react';
import { useShowToast } from '#app/shell/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton, Menu, MenuItem, MenuSeparator, tryCopy } from '#kit/ui/index.ts';
import { previewStore, previewTexts, type PreviewTabs } from '../model/index.ts';

export interface PreviewMoreMenuProps {
  sessionId: string;
  pv: PreviewTabs;
  closeTab: (tabId: number) => void;
  fullScreen: { isOn: boolean; toggle: () => void };
  /** Opens the address in the browser. */
  onExt: () => void;
}

export function PreviewMoreMenu(props: PreviewMoreMenuProps) {
  const { sessionId, pv, closeTab, fullScreen, onExt } = props;
  const { cur, tabs, active } = pv;
  const t = useT();
  const { clipboard } = usePlatform();
  const showToast = useShowToast();
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);

  async function copyAddress(): Promise<void> {
    // Without an address nothing is copied and the result is false, so the toast reports a failure
    // just as it does for a refused copy.
    const isCopied = cur !== null && (await tryCopy(cur, clipboard.writeText));
    showToast(t(isCopied ? previewTexts.addrCopied : previewTexts.copyFailed));
  }

  // The trigger is disabled for a single tab without a page. With two such tabs it works, since
  // the others can be closed, but opening and copying stay disabled inside.
  return (
    <>
      <IconButton
        ref={trigger}
        icon="more"
        tip="up"
        label={t(commonWords.more)}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        disabled={cur === null && tabs.length < 2}
        onClick={() => setOpen(!isOpen)}
      />
      <Menu
        open={isOpen}
        onClose={() => setOpen(false)}
        anchor={trigger}
        label={t(commonWords.more)}
        align="end"
        autoFocus
      >
        <MenuItem icon={<Icon name="external" />} disabled={cur === null} onSelect={onExt}>
          {t(previewTexts.openDefault)}
        </MenuItem>
        <MenuItem
          icon={<Icon name="copy" />}
          disabled={cur === null}
          onSelect={() => void copyAddress()}
        >
          {t(previewTexts.copyAddr)}
        </MenuItem>
        <MenuItem
          icon={<Icon name={fullScreen.isOn ? 'fullscreen-exit' : 'fullscreen'} />}
          onSelect={fullScreen.toggle}
        >
          {t(fullScreen.isOn ? commonWords.exitFullScreen : previewTexts.fullPreview)}
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={<Icon name="close" />} onSelect={() => closeTab(active)}>
          {t(previewTexts.closeTab)}
        </MenuItem>
        <MenuItem
          icon={<Icon name="xc" />}
          disabled={tabs.length < 2}
          onSelect={() => previewStore.closeOthers(sessionId, active)}
        >
          {t(previewTexts.closeOthers)}
        </MenuItem>
      </Menu>
    </>
  );
}
