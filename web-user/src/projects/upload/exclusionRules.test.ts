import { describe, expect, it } from 'vitest';
import { classifyUploadPath, gitignoreMatcher } from './exclusionRules.ts';

describe('classifyUploadPath', () => {
  it.each([
    ['src/.env', 'sensitive'],
    ['SRC/.ENV', 'sensitive'],
    ['home/.config/app.json', 'sensitive'],
    ['a/.ssh/known_hosts', 'sensitive'],
    ['deploy/Id_Ed25519', 'sensitive'],
    ['.aws', 'sensitive'],
    ['src/.env.production', 'env_file'],
    ['deploy/prod.env', 'env_file'],
    ['keys/id.key', 'private_key'],
    ['certs/server.PEM', 'private_key'],
    ['certs\\server.crt', 'certificate'],
    ['release.keystore', 'certificate'],
    ['a/node_modules/b/c.py', 'node_modules'],
    ['node_modules/x/.git/config', 'node_modules'],
    ['node_modules', 'node_modules'],
    ['lib/.git/HEAD', 'git_dir'],
    ['.pem', undefined],
    ['src/environment.ts', undefined],
    ['src/keys.ts', undefined],
    ['.github/workflows/ci.yml', undefined],
    ['', undefined],
  ])('%s: %s', (path, rule) => {
    expect(classifyUploadPath(path)).toBe(rule);
  });
});

describe('gitignoreMatcher', () => {
  const isIgnored = gitignoreMatcher(
    ['# notes', 'Build/', '*.log\r', '/dist', '*.tar.gz', '!keep.txt', 'docs/private.txt'].join(
      '\n',
    ),
  );

  it.each([
    'build/x.py',
    'src/build/x.py',
    'logs/a.LOG',
    'dist/index.js',
    'src/dist/index.js',
    'docs/private.txt',
  ])('leaves out %s', (path) => expect(isIgnored(path)).toBe(true));

  it.each(['build', 'a.tar.gz', 'keep.txt', 'src/docs/private.txt', 'notes'])('keeps %s', (path) =>
    expect(isIgnored(path)).toBe(false),
  );
});
