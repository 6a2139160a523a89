import path from 'node:path';
import { SERVICE_PATHS } from '@qd/local-service';
import { preview } from 'vite';
import { previewLinkPaths } from './previewLinkPaths.ts';

export interface WebServer {
  url: string;
  close: () => Promise<void>;
}

/** Serves the built interface to browsers, and passes on what is the service's. */
export async function serveWeb(options: { serviceUrl: string; port: number }): Promise<WebServer> {
  const server = await preview({
    configFile: false,
    root: path.join(import.meta.dirname, '..'),
    // A service that pauses is nothing to report for each of the page's attempts.
    logLevel: 'silent',
    plugins: [previewLinkPaths],
    build: { outDir: 'dist/web' },
    preview: {
      port: options.port,
      // The service itself decides whose pages it answers.
      cors: false,
      proxy: { [SERVICE_PATHS.source]: { target: options.serviceUrl, ws: true } },
    },
  });
  return { url: server.resolvedUrls!.local[0]!, close: () => server.close() };
}
