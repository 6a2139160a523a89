import type { ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { BrandGlyph, Icon, MenuItem } from '#kit/ui/index.ts';
import { accountMenuTexts as texts } from './accountMenuTexts.ts';
import type { DesktopVisitor, InstallerLinks } from './desktopDownload.ts';

export interface DesktopDownloadEntryProps {
  dmg: InstallerLinks | null;
  /** Null until it is known. */
  os: DesktopVisitor | null;
  onPicked: () => void;
}

/** Offers the desktop app to those for whom there is one, and tells the others so. */
export function DesktopDownloadEntry({ dmg, os, onPicked }: DesktopDownloadEntryProps) {
  const t = useT();
  if (!dmg || os?.kind !== 'mac') {
    const isElsewhere = dmg !== null && os !== null;
    return (
      <MenuItem
        icon={<DownloadIcon />}
        keepOpen
        aria-disabled
        title={t(isElsewhere ? texts.macOnly : commonWords.comingSoonAlt)}
      >
        {t(texts.download)}
        <small>{isElsewhere ? t(texts.macOnly) : 'macOS'}</small>
      </MenuItem>
    );
  }
  const chip = t(os.arch === 'x64' ? texts.chip_x64 : texts.chip_arm64);
  return (
    <>
      <DownloadLink
        href={dmg[os.arch ?? 'arm64']}
        label={t(texts.downloadFor, { chip })}
        className="qd-mi"
        onPicked={onPicked}
      >
        <DownloadIcon />
        <span className="lb">
          {t(texts.download)}
          <small>macOS · {chip}</small>
        </span>
      </DownloadLink>
      {os.arch === null && (
        <DownloadLink href={dmg.x64} className="am-alt" onPicked={onPicked}>
          {t(texts.alt_x64)}
        </DownloadLink>
      )}
    </>
  );
}

interface DownloadLinkProps {
  href: string;
  label?: string;
  className: string;
  onPicked: () => void;
  children: ReactNode;
}

function DownloadLink({ href, label, className, onPicked, children }: DownloadLinkProps) {
  return (
    <a
      role="menuitem"
      tabIndex={-1}
      href={href}
      download
      aria-label={label}
      className={className}
      onClick={onPicked}
    >
      {children}
    </a>
  );
}

function DownloadIcon() {
  return (
    <span className="am-dl" aria-hidden>
      <BrandGlyph size={16} />
      <Icon name="download" size={12} />
    </span>
  );
}
