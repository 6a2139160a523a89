import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, Menu, MenuItem, MenuSeparator, useToast } from '#kit/ui/index.ts';
import { timelineBaseTexts as texts } from '../timelineBaseTexts.ts';
import { useWriteClipboard } from '../writeClipboard.ts';

/** A link, and where in the window its menu opens. */
export interface LinkMenuPlace {
  url: string;
  x: number;
  y: number;
  target: HTMLElement;
}

export interface LinkMenuProps {
  place: LinkMenuPlace;
  canPreview: boolean;
  onPreview: () => void;
  onOpenOutside: () => void;
  onClose: () => void;
}

/** What can be done with a link in an agent's words. */
export function LinkMenu({
  place: { url, x, y, target },
  canPreview,
  onPreview,
  onOpenOutside,
  onClose,
}: LinkMenuProps) {
  const t = useT();
  const toast = useToast();
  const writeClipboard = useWriteClipboard();
  const anchor = useMemo(() => ({ current: target }), [target]);

  async function copy(): Promise<void> {
    if (await writeClipboard(url)) toast(t(texts.linkCopied));
    else toast(t(texts.linkCopyFailed), { error: true });
  }

  return (
    <Menu open onClose={onClose} anchor={anchor} at={{ x, y }} gap={0} label={t(texts.linkMenu)}>
      {canPreview && (
        <MenuItem icon={<Icon name="globe" />} onSelect={onPreview}>
          {t(texts.linkNewTab)}
        </MenuItem>
      )}
      <MenuItem icon={<Icon name="ext" />} onSelect={onOpenOutside}>
        {t(texts.linkDefaultBrowser)}
      </MenuItem>
      <MenuSeparator />
      <MenuItem icon={<Icon name="copy" />} onSelect={() => void copy()}>
        {t(texts.linkCopy)}
      </MenuItem>
    </Menu>
  );
}
