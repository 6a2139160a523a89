import path from 'node:path';
import { defineConfig } from 'vite';

// For installed apps. A run from the project's folders takes the sources.
export default defineConfig({
  root: import.meta.dirname,
  build: { outDir: path.join(import.meta.dirname, 'dist'), emptyOutDir: true },
  builder: {
    async buildApp(builder) {
      await builder.build(builder.environments.ssr!);
    },
  },
  environments: {
    ssr: {
      resolve: { noExternal: true },
      build: { ssr: 'src/main.ts', target: 'node24' },
    },
  },
});
