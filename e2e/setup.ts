import { startLocalService } from '@qd/local-service';
import type { TestProject } from 'vitest/node';
import { build } from '../tools/build.ts';
import { serveWeb } from '../tools/serveWeb.ts';

declare module 'vitest' {
  interface ProvidedContext {
    url: string;
  }
}

/** Builds everything and serves the interface with a local service. */
export default async function setup(project: TestProject) {
  await build(['web', 'desktopPage', 'host']);
  const service = await startLocalService({ withSamples: true, log: () => {} });
  const server = await serveWeb({ serviceUrl: service.url, port: 0 });
  project.provide('url', server.url);
  return () => Promise.all([server.close(), service.close()]);
}
