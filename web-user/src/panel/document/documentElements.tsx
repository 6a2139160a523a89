/*
 * Supplies the React components that `Markdown` puts in place of certain elements of a parsed
 * tree. Links are sorted by their address: without a usable one only the words stay, fragments
 * jump within the document, full URLs go to `ExternalLink`, and the rest go to the opener from
 * `LinkedFileContext`. Images become links too and take the same path, unless a context says that
 * a link already surrounds them.
 */
import type { TextPair } from '@qd/core/text.ts';
import type { Components } from 'hast-util-to-jsx-runtime';
import { createContext, useContext, type ComponentProps } from 'react';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { SitePreviewLink } from '../preview-links/SitePreviewLink.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { jumpWithinDocument } from './jumpWithinDocument.ts';
import { LinkedFileContext } from './linkedFiles.ts';

const texts = {
  footnotes: { zh: '脚注', en: 'Footnotes' },
  backToText: { zh: '回到正文', en: 'Back to the text' },
} satisfies Record<string, TextPair>;

/** How a document shows elements that don't show as themselves. */
export const documentElements: Partial<Components> = {
  a: DocumentLink,
  h2: SecondHeading,
  img: ImageLink,
  table: WideTable,
  'preview-link': PreviewLink,
  'site-preview': SitePreview,
};

/**
 * Set around the children of external and file links. An image there gives only its label, because
 * an `a` within an `a` is invalid HTML.
 */
const InsideLink = createContext(false);

function DocumentLink({ href, children, ...rest }: ComponentProps<'a'>) {
  const t = useT();
  const openFile = useContext(LinkedFileContext);
  const url = safeUrl(href);
  if (!url) return <span>{children}</span>;
  if (url.startsWith('#')) {
    // Set after `rest`, so this label in the reader's language replaces the one that the parser
    // gave.
    const label = 'data-footnote-backref' in rest ? t(texts.backToText) : undefined;
    return (
      <a {...rest} href={url} aria-label={label} onClick={jumpWithinDocument}>
        {children}
      </a>
    );
  }
  const content = <InsideLink value>{children}</InsideLink>;
  if (URL.canParse(url)) {
    return (
      <ExternalLink {...rest} href={url}>
        {content}
      </ExternalLink>
    );
  }
  if (!openFile) return <span>{content}</span>;
  return (
    <a
      {...rest}
      href={url}
      onClick={(event) => {
        // Otherwise the browser would resolve the address against the page's own URL and leave the
        // page.
        event.preventDefault();
        openFile(url);
      }}
    >
      {content}
    </a>
  );
}

/** Images of documents are never loaded: their addresses could tell who reads what. */
function ImageLink({ src, alt }: ComponentProps<'img'>) {
  const t = useT();
  const isInsideLink = useContext(InsideLink);
  if (!src) return <span>{alt}</span>;
  // An empty `alt` gets the general word too, or the link would have no text to click.
  const label = alt || t(commonWords.image);
  return isInsideLink ? label : <DocumentLink href={src}>{label}</DocumentLink>;
}

function WideTable(props: ComponentProps<'table'>) {
  return (
    <div className="md-table">
      <table {...props} />
    </div>
  );
}

/** The parser adds a heading for the footnotes, in English. */
function SecondHeading({ children, ...rest }: ComponentProps<'h2'>) {
  const t = useT();
  return <h2 {...rest}>{rest.id === 'footnote-label' ? t(texts.footnotes) : children}</h2>;
}

/**
 * The properties that `linkifyPreviews` writes. They are strings, so the port is turned back into
 * a number.
 */
interface PreviewData {
  'data-project'?: string;
  'data-port': string;
  'data-path'?: string;
  'data-addr'?: string;
}

function SitePreview(data: PreviewData) {
  const { 'data-port': port, 'data-path': path = '', 'data-addr': addr = '' } = data;
  return <SitePreviewLink port={Number(port)} path={path} addr={addr} />;
}

function PreviewLink(data: PreviewData) {
  const { 'data-project': projectId = '', 'data-port': port, 'data-path': path = '/' } = data;
  return <SitePreviewLink projectId={projectId} port={Number(port)} path={path} />;
}
