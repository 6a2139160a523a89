import type { PreviewHostPort } from '@qd/core/platform/ports.ts';
import { useState } from 'react';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import {
  isLocalPreviewAddress,
  type AnnotationBridge,
  type PreviewTab,
  type PreviewView,
} from '../model/index.ts';
import { FramedPreview } from './FramedPreview.tsx';
import { NativePreview } from './NativePreview.tsx';
import './preview.css';
import type { SiteAccess } from './useOpenSite.ts';

export interface PreviewTabFrameProps extends Pick<
  SiteAccess,
  'unavailable' | 'openSite' | 'direct' | 'restart'
> {
  sessionId: string;
  tab: PreviewTab;
  /** The user sees it. Other tabs keep their pages. */
  active: boolean;
  /** Opens the tab's address in the browser. */
  onExt: () => void;
  onView: (tabId: number, view: PreviewView) => void;
  bridge: AnnotationBridge;
}

/**
 * The page of one preview tab. The host shows it in a view of its own where it can: what this computer
 * serves, and outside sites. All else stands in a frame, a development server of the cloud inside the
 * page that the service puts around it.
 */
export function PreviewTabFrame(props: PreviewTabFrameProps) {
  const { tab, direct } = props;
  const { previewHost } = usePlatform();

  // A link that leads elsewhere changes nothing: only an address that opens afresh is judged anew.
  const opening = `${tab.load} ${direct}`;
  const judge = () => ({ opening, isNative: isShownByHost(previewHost, tab.cur, direct) });
  const [judged, setJudged] = useState(judge);
  if (judged.opening !== opening) setJudged(judge());

  return judged.isNative && previewHost.mode === 'native' ? (
    <NativePreview {...props} host={previewHost} />
  ) : (
    <FramedPreview {...props} />
  );
}

function isShownByHost(host: PreviewHostPort, url: string | null, direct: boolean): boolean {
  if (url === null) return false;
  if (isLocalPreviewAddress(url)) return direct && host.mode === 'native';
  return host.nativeFor?.(url) === true;
}
