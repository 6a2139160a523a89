import { describe, expect, it } from 'vitest';
import { holdsKey, redactSecrets } from './redact.ts';

// Put together here, so that no scanner takes the examples for real secrets.
const random = 'aB3'.repeat(14);
const keys = [
  'npm_',
  'glpat-',
  'sk_live_',
  'hf_',
  'pypi-',
  'SG.abcdefghijklmnopqrst.',
  'AccountKey=',
];

describe('takes the secret out of', () => {
  it.each([
    '{"name":"DB_PASSWORD","value":"hunter2 x"}',
    '{"value": "hunter2", "name": "DB_PASSWORD"}',
    String.raw`"[{\"key\":\"STRIPE_KEY\",\"value\":\"hunter2\"}]"`,
    '- name: API_TOKEN\n  value: hunter2\n',
    'machine api.test login mia password hunter2',
    'machine api.test\n  password hunter2\n  login mia',
    'default login mia password hunter2',
    'curl -u mia:hunter2 https://api.test',
    "curl -sSu 'mia:hunter2' https://api.test",
    'curl https://api.test --user mia:hunter2',
    'mysql -u root -phunter2 shop',
    "mysqldump --host db -p'hunter2' shop",
    'sshpass -p hunter2 ssh mia@db',
    'echo x | docker login -u mia -p hunter2 registry.test',
    'deploy --password hunter2 --verbose',
    'deploy --db-password "hunter2 x" --verbose',
    'deploy --api-key=hunter2',
    'export DB_PASS=hunter2',
    '"password": "correct hunter2 horse"',
    'postgres://mia:hunter2@db/shop',
    ...keys.map((start) => `a ${start}${random} b`),
  ])('%s', (text) => {
    const shown = redactSecrets(text);
    expect(shown).toContain('***');
    expect(shown).not.toMatch(/hunter2|horse|aB3/);
    expect(redactSecrets(shown)).toBe(shown);
  });
});

it.each([
  'The password is wrong, and so is the token.',
  '{"name":"PORT","value":"8080"}',
  'curl -u mia https://api.test/a:b',
  'mysql -p shop -P3306',
  'docker run -p 8080:80 shop',
  'mkdir -p a/b; ssh -p 22 db',
  'deploy --password-stdin --token-file a.txt --key a.pem',
  'deploy --password --verbose',
  'npm_config_cache=/tmp/x; hf_hub; sk_live_; pypi-server',
  'machine learning needs no password here',
])('leaves “%s” alone', (text) => {
  expect(redactSecrets(text)).toBe(text);
});

it('reads a long text once, whatever it repeats', () => {
  const startedMs = performance.now();
  for (const part of [
    'value:',
    '{value:',
    'curl -u a',
    'machine a login b ',
    '"name":"password","',
  ]) {
    redactSecrets(part.repeat(20_000));
  }
  expect(performance.now() - startedMs).toBeLessThan(3_000);
});

it('finds a key in what the user shares, but takes no example for one', () => {
  expect(keys.filter((start) => !holdsKey(`key: ${start}${random}`))).toEqual([]);
  expect(holdsKey('Set npm_your-own-token, or sk_live_EXAMPLEEXAMPLEEXAMPLE1')).toBe(false);
});
