import type { NativePreviewHost } from '@qd/core/platform/ports.ts';
import { cutText } from '@qd/core/text.ts';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useLatest, useRefElement } from '#kit/ui/index.ts';
import { useFollowedBounds } from './useFollowedBounds.ts';
import { useInViewport } from './useInViewport.ts';
import { useOverlayOpen } from './useOverlayOpen.ts';

/** What becomes of a view. */
export type NativeViewNews =
  | { kind: 'shown' | 'refused' | 'crashed' | 'loadFailed' }
  | { kind: 'moved'; url?: string; title?: string };

export interface NativeViewProps {
  host: NativePreviewHost;
  viewId: string;
  /** Where it begins. The page goes on from there by itself. */
  url: string;
  isVisible: boolean;
  onNews: (news: NativeViewNews) => void;
}

const MAX_TITLE = 200;

/**
 * Keeps a view of the host over this element. The view covers whatever the page draws there, so a
 * picture takes its place while a menu or dialog is open.
 */
export function NativeView({ host, viewId, url, isVisible, onNews }: NativeViewProps) {
  const boxRef = useRef<HTMLDivElement>(null);
  const pictureRef = useRef<HTMLImageElement>(null);
  const [picture, setPicture] = useState<{ src: string }>();
  // The address of the first moment: the tab's own follows the page.
  const [firstUrl] = useState(url);

  const isInView = useInViewport(useRefElement(boxRef), isVisible);
  const isCovered = useOverlayOpen(isVisible);
  const isOnTop = isVisible && isInView && !isCovered;
  const latest = useLatest({ isOnTop, onNews });
  const hasPicture = isVisible && isInView && isCovered;
  const readBounds = useFollowedBounds(boxRef, isVisible, (bounds) =>
    host.setBounds(viewId, bounds),
  );

  useLayoutEffect(
    () => () => {
      // A view that is gone already needs no closing.
      host.close(viewId).catch(() => undefined);
    },
    [host, viewId],
  );

  useEffect(() => {
    if (!isOnTop) return undefined;
    let isCurrent = true;
    host.show(viewId, firstUrl, readBounds()).then(
      () => {
        if (!isCurrent) return;
        setPicture(undefined);
        latest.current.onNews({ kind: 'shown' });
      },
      () => {
        if (!isCurrent) return;
        setPicture(undefined);
        latest.current.onNews({ kind: 'refused' });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [host, viewId, firstUrl, isOnTop, readBounds, latest]);

  useEffect(() => {
    if (isOnTop) return undefined;
    if (!hasPicture) {
      host.hide(viewId);
      return undefined;
    }
    let isCurrent = true;
    host.capture(viewId).then(
      (src) => isCurrent && setPicture({ src }),
      () => isCurrent && host.hide(viewId),
    );
    return () => {
      isCurrent = false;
    };
  }, [host, viewId, isOnTop, hasPicture]);

  // Only once the picture can be drawn: an empty frame between the two would flash.
  useEffect(() => {
    if (!picture) return undefined;
    let isCurrent = true;
    const hide = () => isCurrent && !latest.current.isOnTop && host.hide(viewId);
    pictureRef.current?.decode().then(() => requestAnimationFrame(hide), hide);
    return () => {
      isCurrent = false;
    };
  }, [host, viewId, picture, latest]);

  useEffect(
    () =>
      host.onEvent((event) => {
        if (event.tabId !== viewId) return;
        const { onNews: tell } = latest.current;
        switch (event.type) {
          case 'navigated':
            if (/^https?:/i.test(event.url)) tell({ kind: 'moved', url: event.url });
            break;
          case 'title':
            tell({ kind: 'moved', title: cutText(event.title, MAX_TITLE) });
            break;
          default:
            host.hide(viewId);
            tell({ kind: event.type });
        }
      }),
    [host, viewId, latest],
  );

  return (
    <div ref={boxRef} className="pv-native">
      {picture && <img ref={pictureRef} {...picture} alt="" aria-hidden />}
    </div>
  );
}
