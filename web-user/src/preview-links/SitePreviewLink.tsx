import type { TextPair } from '@qd/core/text.ts';
import { createContext, useContext, type MouseEvent } from 'react';
import { useT } from '../text/useT.ts';
import { Icon } from '../ui/index.ts';

export interface SitePreview {
  port: number;
  /** Empty for the site's first page. */
  path: string;
  /** Absent for a site of the session's own project. */
  projectId?: string;
}

/** `external`: in the browser instead of the app. Tells the user itself when it fails. */
export type OpenPreview = (site: SitePreview, options: { external: boolean }) => void;

const OpenPreviewContext = createContext<OpenPreview | undefined>(undefined);

/** Lets the links below it open previews. Without it they are plain text. */
export const OpenPreviewProvider = OpenPreviewContext.Provider;

const texts = {
  tip: {
    zh: '预览 {addr}（⌘ / Ctrl + 点击在浏览器中打开）',
    en: 'Preview {addr} (⌘ / Ctrl + click to open in browser)',
  },
} satisfies Record<string, TextPair>;

export interface SitePreviewLinkProps extends SitePreview {
  /** What the link says. By default the address on this computer. */
  addr?: string;
}

/** A web app that the agent serves, named within a text. */
export function SitePreviewLink({ addr, ...site }: SitePreviewLinkProps) {
  const t = useT();
  const open = useContext(OpenPreviewContext);
  const url = localPreviewUrl(site);
  const label = addr ?? url.replace(/^http:\/\/|\/$/g, '');
  if (!open) return <span>{label}</span>;

  function handleClick(event: MouseEvent) {
    event.preventDefault();
    open?.(site, { external: event.metaKey || event.ctrlKey });
  }

  return (
    <a
      className="lr ar-fl pvw-ln"
      href={url}
      data-tip={t(texts.tip, { addr: label })}
      onClick={handleClick}
    >
      <Icon name="globe" size={13} className="lr-i" />
      <span>{label}</span>
    </a>
  );
}

function localPreviewUrl({ port, path }: SitePreview): string {
  return new URL(`http://localhost:${port}/${path.replace(/^[\s/\\]+/, '')}`).href;
}
