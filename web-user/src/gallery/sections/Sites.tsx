/*
 * Shows site and file previews against a stubbed service, so that no request leaves the page. The
 * project id given to a card picks the answer: `call` looks it up in `ANSWERS` and ignores the
 * operation. The link cards at the top get their links from a fixed text instead, and an opener
 * that does nothing.
 */
import { ApiError } from '@qd/core/api/errors.ts';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { PreviewLinkCards, PreviewOpenProvider } from '#panel/preview-links/index.ts';
import { FilePreviewActions, SitePreviewCard } from '#panel/shares/index.ts';

const PORTS = [
  { port: 5173, protocol: 'http', name: '青山茶铺 Qingshan tea house', process: 'vite' },
  { port: 8080, protocol: 'unknown' },
];
/**
 * Pairs each status with a kind and a scope by its index. Index 3, `revoked`, is odd and so a
 * file, and 3 % 3 = 0 gives it the scope `link`.
 */
const SHARES = (['active', 'paused', 'expired', 'revoked', 'taken_down'] as const).map(
  (status, index) => ({
    share_id: status,
    kind: index % 2 ? 'file' : 'site',
    target: index % 2 ? 'docs/brewing-guide.html' : 5173,
    scope: (['link', 'self', 'public'] as const)[index % 3],
    status,
    expires_at: '2027-01-06T12:00:00Z',
  }),
);

/** By project: how the service answers. */
const ANSWERS: Record<string, () => unknown> = {
  running: () => ({ ports: PORTS, items: SHARES }),
  none: () => ({ ports: [], items: [] }),
  // A promise that never settles keeps this project waiting for as long as the page is open.
  loading: () => new Promise(() => {}),
  failed() {
    throw new ApiError('ENV_NOT_READY', 'The cloud server is starting', 409);
  },
};

const platform = definePlatform();
const api = {
  // Being async, `call` turns the throw in `failed` into a rejected promise, as a failed request
  // would be. The id must be a key of `ANSWERS`.
  call: async (_operation: string, { project_id: id }: { project_id: string }) => ANSWERS[id]!(),
};
const app = { platform, api } as unknown as AppServices;
const opener = { scope: 'sites', open: async () => {} };
const ANSWER =
  '/p/shop/preview?port=5173&title=Qingshan+tea+house /p/shop/preview?port=8080&path=/orders';

/** The sites that run in a project: on its page, and below the answer that links to them. */
export default function Sites() {
  return (
    <AppServicesProvider value={app}>
      <div className="gal-group">
        <PreviewOpenProvider value={opener}>
          <PreviewLinkCards text={ANSWER} />
        </PreviewOpenProvider>
      </div>
      {Object.keys(ANSWERS).map((id) => (
        <div key={id} className="gal-group">
          <SitePreviewCard projectId={id} />
        </div>
      ))}
      <div className="gal-group">
        <FilePreviewActions projectId="failed" path="docs/brewing-guide.html" />
      </div>
    </AppServicesProvider>
  );
}
