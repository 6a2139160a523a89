import { execFileSync } from 'node:child_process';
import path from 'node:path';
import { createBuilder } from 'vite';

const root = path.join(import.meta.dirname, '..');

const CONFIGS = {
  /** The interface for an ordinary browser, in `dist/web`. */
  web: 'vite.config.ts',
  /** The page of the desktop window, in `apps/desktop/dist/renderer`. */
  desktopPage: 'apps/desktop/vite.renderer.config.ts',
  /** Host and bridge script, in `apps/desktop/dist`. */
  host: 'apps/desktop/vite.config.ts',
  /** The program that works on this computer for agents, in `apps/cloud-helper/dist`. */
  helper: 'apps/cloud-helper/vite.config.ts',
};
export type Target = keyof typeof CONFIGS;

export interface BuildOptions {
  /** In place of the folders above. */
  outDir?: string;
  /** The interface also shows what releases hide. */
  unreleased?: boolean;
}

/** Builds for use, whatever the environment of the caller says. */
export async function build(
  targets: Target[],
  { outDir, unreleased = false }: BuildOptions = {},
): Promise<void> {
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = 'production';
  process.env.VITE_COMMIT_ID ??= commitId();
  process.env.VITE_UNRELEASED = unreleased ? '1' : '';
  try {
    for (const target of targets) {
      const configFile = path.join(root, CONFIGS[target]);
      const builder = await createBuilder({ configFile, logLevel: 'warn', build: { outDir } });
      await builder.buildApp();
    }
  } finally {
    if (NODE_ENV === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = NODE_ENV;
  }
}

/** Empty in a copy of the sources without their history. */
function commitId(): string {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], {
      cwd: root,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim();
  } catch {
    return '';
  }
}

if (import.meta.main) await build(['web', 'desktopPage', 'host']);
