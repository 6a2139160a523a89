import type { TextPair } from '@qd/core/text.ts';
import { uploadTexts as texts } from './uploadTexts.ts';

/** Why a file stays on this computer, and how the summary calls it. */
export const EXCLUSION_RULES = {
  node_modules: { zh: 'node_modules', en: 'node_modules' },
  git_dir: texts.ruleGitDir,
  sensitive: texts.ruleSensitive,
  env_file: texts.ruleEnv,
  private_key: texts.rulePrivateKey,
  certificate: texts.ruleCert,
  gitignore: texts.ruleGitignore,
} satisfies Record<string, TextPair>;
export type ExclusionRule = keyof typeof EXCLUSION_RULES;

const SENSITIVE_DIRS = new Set(['.ssh', '.aws', '.gnupg', '.config', '.docker', '.kube']);
const SENSITIVE_FILES = new Set([
  '.env',
  '.envrc',
  '.npmrc',
  '.netrc',
  '.pypirc',
  '.git-credentials',
  '.credentials.json',
  'auth.json',
  'credentials.json',
  'id_rsa',
  'id_dsa',
  'id_ecdsa',
  'id_ed25519',
]);
const KEY_EXTENSIONS = new Map<string, ExclusionRule>([
  ...['.pem', '.key'].map((extension) => [extension, 'private_key'] as const),
  ...['.p12', '.pfx', '.jks', '.keystore', '.crt', '.cer', '.der'].map(
    (extension) => [extension, 'certificate'] as const,
  ),
]);

/** The fixed rule that keeps a file from being uploaded, whatever the folder's own lists say. */
export function classifyUploadPath(path: string): ExclusionRule | undefined {
  const segments = path.replaceAll('\\', '/').toLowerCase().split('/').filter(Boolean);
  const name = segments.at(-1);
  if (!name) return undefined;

  for (const segment of segments) {
    const rule = folderRule(segment);
    if (rule) return rule;
  }
  if (SENSITIVE_FILES.has(name)) return 'sensitive';
  if (name.startsWith('.env') || name.endsWith('.env')) return 'env_file';
  const dot = name.lastIndexOf('.');
  return dot > 0 ? KEY_EXTENSIONS.get(name.slice(dot)) : undefined;
}

/** Holds for a file of that name too. */
function folderRule(name: string): ExclusionRule | undefined {
  if (name === 'node_modules') return 'node_modules';
  if (name === '.git') return 'git_dir';
  return SENSITIVE_DIRS.has(name) ? 'sensitive' : undefined;
}

/**
 * Reads the plain lines of a `.gitignore`: names, folders and `*.ext`, each at any depth. Exceptions
 * and other patterns do nothing.
 */
export function gitignoreMatcher(text = ''): (path: string) => boolean {
  const folders = new Set<string>();
  const names = new Set<string>();
  const endings: string[] = [];

  for (const line of text
    .toLowerCase()
    .split('\n')
    .map((row) => row.trim())) {
    if (!line || line.startsWith('#') || line.startsWith('!')) continue;
    if (line.endsWith('/')) folders.add(line.replace(/^\/+|\/+$/g, ''));
    else if (/^\*\.[a-z0-9]+$/.test(line)) endings.push(line.slice(1));
    else if (!/[*?[\]]/.test(line)) names.add(line.replace(/^\//, ''));
  }

  return (path) => {
    const whole = path.toLowerCase();
    const segments = whole.split('/');
    const name = segments.pop() ?? '';
    return (
      names.has(whole) ||
      names.has(name) ||
      endings.some((ending) => name.endsWith(ending)) ||
      segments.some((segment) => folders.has(segment) || names.has(segment))
    );
  };
}
