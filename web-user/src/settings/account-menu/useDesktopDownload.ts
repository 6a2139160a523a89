/*
 * Decides whether to offer the desktop app, and works out the installer links at once and the
 * visitor's system a little later.
 */
import { useEffect, useState } from 'react';
import { webSiteConfig } from '#kit/text/brand.ts';
import {
  desktopInstallerLinks,
  detectDesktopOs,
  type DesktopVisitor,
  type InstallerLinks,
} from './desktopDownload.ts';

/**
 * `dmg` is null when this build has no installers to link to; `os` is null until the detection has
 * answered.
 */
export interface DesktopDownload {
  dmg: InstallerLinks | null;
  os: DesktopVisitor | null;
}

/** What the browser's visitor could download. Nothing for an app that updates itself. */
export function useDesktopDownload(isWanted: boolean): DesktopDownload | null {
  const isOffered = isWanted && webSiteConfig().desktopDownload;
  // Computed on the first render and kept, so the effect below sees a stable value and doesn't
  // detect again on every render.
  const [dmg] = useState(() => (isOffered ? desktopInstallerLinks() : null));
  const [os, setOs] = useState<DesktopVisitor | null>(null);
  useEffect(() => {
    if (!dmg) return undefined;
    // Keeps a late answer from setting state after the component has gone.
    let isOpen = true;
    void detectDesktopOs().then((visitor) => {
      if (isOpen) setOs(visitor);
    });
    return () => {
      isOpen = false;
    };
  }, [dmg]);
  return isOffered ? { dmg, os } : null;
}
