/*
 * Renders one README text in the current language through the lazy Markdown viewer, inside a
 * provider whose opener turns a port into a browser window on localhost.
 */
import { LazyMarkdown } from '#panel/document/LazyMarkdown.tsx';
import { PreviewOpenProvider, type PreviewOpener } from '#panel/preview-links/index.ts';
import { useLang } from '#kit/text/useT.ts';
import { README } from './documentTexts.ts';

const opener: PreviewOpener = {
  scope: 'documents',
  // `void` drops the window handle, so the promise resolves to undefined.
  open: async ({ port }) => void window.open(`http://localhost:${port}`),
};

/** A project's README, as the viewers of files show it. */
export default function Documents() {
  const lang = useLang();
  return (
    <PreviewOpenProvider value={opener}>
      <div className="gal-group">
        <LazyMarkdown text={README[lang]} />
      </div>
    </PreviewOpenProvider>
  );
}
