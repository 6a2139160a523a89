/*
 * Shows a plus button and its menu, which offers picking files and taking a screenshot. Picking
 * goes through a hidden file input: the menu item opens its dialog with `openFileDialog`, and the
 * input's change event hands the chosen files to `onFiles`. The policy decides which items are
 * disabled, which reason stands under them, and whether the dialog is narrowed to pictures.
 */
import { useRef, useState } from 'react';
import { useT, type Translate } from '#kit/text/useT.ts';
import {
  Icon,
  IconButton,
  Menu,
  MenuItem,
  MenuSection,
  MenuSeparator,
  useWideLayout,
} from '#kit/ui/index.ts';
import { IMAGE_TYPES } from '../attachmentLimits.ts';
import type { AttachmentPolicy } from '../attachmentSettings.ts';
import { openFileDialog } from './systemDialog.ts';
import { trayTexts as texts } from './trayTexts.ts';

export interface AttachMenuProps {
  policy: AttachmentPolicy;
  disabled: boolean;
  onFiles: (files: File[]) => void;
  /** Absent where the screen can't be captured. */
  onScreenshot?: () => void;
}

/**
 * Joined with commas, as the `accept` attribute wants it. HEIC and TIFF stand here by ending as
 * well as by type, since a system may not know the type of such files.
 */
const IMAGE_ACCEPT = [
  ...IMAGE_TYPES,
  'image/heic',
  'image/heif',
  'image/tiff',
  '.heic',
  '.heif',
  '.tif',
  '.tiff',
].join();

/** The plus button of a composer. */
export function AttachMenu({ policy, disabled, onFiles, onScreenshot }: AttachMenuProps) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  const isWide = useWideLayout();
  const button = useRef<HTMLButtonElement>(null);
  const picker = useRef<HTMLInputElement>(null);
  // A reason, where there is one, disables the item and is shown under its label; undefined leaves
  // it enabled.
  const uploadReason = policy.on ? undefined : policy.filesReason;
  const noScreenshot = onScreenshot ? policy.imagesReason : t(texts.noScreenshot);
  // Enabled only with both a handler and a policy that allows images. Where both are lacking, the
  // missing handler gives the reason, since no setting would help there.
  const shotReason = onScreenshot && policy.images ? undefined : noScreenshot;

  return (
    <>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        tabIndex={-1}
        aria-label={t(texts.choose)}
        accept={policy.files ? undefined : IMAGE_ACCEPT}
        onChange={({ currentTarget }) => {
          // Copied into an array first, because the input's own list is emptied when its value is
          // cleared below.
          onFiles([...(currentTarget.files ?? [])]);
          // The same file can then be chosen again.
          currentTarget.value = '';
        }}
      />
      <IconButton
        ref={button}
        icon="plus"
        label={t(texts.add)}
        tip="up"
        disabled={disabled}
        data-kb-open="attach"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        side="up"
        label={t(texts.add)}
        className="at-menu"
      >
        <MenuItem
          icon={<Icon name="attach" />}
          aria-disabled={uploadReason !== undefined}
          title={uploadReason ?? attachLimitsTitle(policy, t)}
          onSelect={() => openFileDialog(picker.current!)}
        >
          {t(texts.upload)}
          {uploadReason && <small>{uploadReason}</small>}
        </MenuItem>
        <MenuItem
          icon={<Icon name="shot" />}
          aria-disabled={shotReason !== undefined}
          title={shotReason}
          onSelect={onScreenshot}
        >
          {t(texts.screenshot)}
          {shotReason && <small>{shotReason}</small>}
        </MenuItem>
        {policy.on && isWide && (
          <>
            <MenuSeparator />
            <MenuSection>{t(texts.otherWays)}</MenuSection>
          </>
        )}
      </Menu>
    </>
  );
}

/** What may be attached, in one line. */
function attachLimitsTitle(policy: AttachmentPolicy, t: Translate): string {
  // Without files the general limits don't apply, so this case comes first and names the picture
  // types instead.
  if (!policy.files) return t(texts.imagesOnly, { why: policy.filesReason });
  const base = t(texts.limits);
  // The picture reason is appended to the general limits, which still hold for other files.
  return policy.images ? base : t(texts.exceptImages, { base, why: policy.imagesReason });
}
