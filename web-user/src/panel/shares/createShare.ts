import type { Share, ShareScope, ShareTarget } from '@qd/contracts/share.ts';
import type { AppServices } from '#app/appServices.ts';

/** By this a browser is known as the one of the project's owner. */
const OWNER_MARK = '__qd_preview';

export async function createShare(
  api: AppServices['api'],
  target: ShareTarget,
  { scope, days }: { scope: ShareScope; days: number },
): Promise<Share> {
  const request = { ...target, scope, expires_in_days: days };
  const share = await api.call('preview.CreateShare', request);
  if (scope !== 'self' || !share.share_url) return share;

  const { project_id, path } = target;
  const { url } =
    target.kind === 'site'
      ? await api.call('preview.OpenSite', { project_id, port: target.port, path })
      : await api.call('preview.OpenFile', { project_id, path: target.path });
  return { ...share, share_url: withOwnerMark(share.share_url, url) };
}

/** A link for the owner alone opens only where the owner is known. */
function withOwnerMark(shareUrl: string, previewUrl: string): string {
  const share = URL.parse(shareUrl);
  const mark = URL.parse(previewUrl)?.searchParams.get(OWNER_MARK);
  if (!share || !mark) return shareUrl;
  share.searchParams.set(OWNER_MARK, mark);
  return share.href;
}
