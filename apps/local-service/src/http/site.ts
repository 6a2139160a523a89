import type { ServiceState } from '../state.ts';
import type { Endpoint } from './endpoint.ts';
import { htmlPage } from './html.ts';

/** What a site answers before anybody has signed in: its health, where the caller is, its terms. */
export function createSite({ settings }: ServiceState): Endpoint {
  function health(): Response {
    const { country } = settings;
    const headers = country ? { 'x-qd-country': country } : undefined;
    return Response.json({ status: 'ok' }, { headers });
  }

  return (request, { pathname }) => {
    if (request.method !== 'GET') return undefined;
    switch (pathname) {
      case '/healthz':
        return health();
      case '/v1/geo':
        return Response.json({ country: settings.country });
      case '/gateway/legal/terms':
        return htmlPage('服务条款 Terms of service', '');
      case '/gateway/legal/privacy':
        return htmlPage('隐私政策 Privacy policy', '');
      case '/updates/latest':
        return htmlPage('没有更新 No updates', '');
      default:
        return undefined;
    }
  };
}
