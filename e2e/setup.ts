import { preview } from 'vite';
import type { TestProject } from 'vitest/node';
import { build } from '../tools/build.ts';

declare module 'vitest' {
  interface ProvidedContext {
    url: string;
  }
}

/** Builds everything and serves the interface with the local service. */
export default async function setup(project: TestProject) {
  await build(['web', 'desktopPage', 'host']);
  const server = await preview({ preview: { port: 0 } });
  project.provide('url', server.resolvedUrls!.local[0]!);
  return () => server.close();
}
