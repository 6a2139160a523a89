import { expect, it } from 'vitest';
import { connectorLogoKey, logoFor } from './connectorLogos.ts';

it.each([
  { name: 'Google Gmail', key: 'gmail' },
  { name: '@github/mcp-server', key: 'github' },
  { name: 'jira-cloud', key: 'atlassian' },
  { name: 'TypeScript', key: 'typescript' },
  { name: 'globe', key: undefined },
  { name: 'constructor', key: undefined },
  { name: '', key: undefined },
])('"$name" has the logo $key', ({ name, key }) => {
  expect(connectorLogoKey(name)).toBe(key);
});

it.each([
  { kind: 'mcp-http', key: 'globe' },
  { kind: 'mcp-stdio', key: 'terminal' },
  { kind: 'skill', key: 'plugin2' },
  { kind: undefined, key: 'plugin2' },
])('what has no logo shows the icon of its kind: $kind', ({ kind, key }) => {
  expect(logoFor('my-server', kind)).toEqual({ key, fallback: true });
});
