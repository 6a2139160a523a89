import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  interface ProvidedContext {
    url: string;
  }
}

/** Builds the pages and serves them with the local service. */
export default async function setup(project: TestProject) {
  await build({ logLevel: 'warn' });
  await build({ logLevel: 'warn', configFile: 'apps/desktop/vite.renderer.config.ts' });
  await build({ logLevel: 'warn', configFile: 'apps/desktop/vite.config.ts' });
  const server = await preview({ preview: { port: 0 } });
  project.provide('url', server.resolvedUrls!.local[0]!);
  return () => server.close();
}
