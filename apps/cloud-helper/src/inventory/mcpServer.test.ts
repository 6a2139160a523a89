/*
 * Runs server settings through `readServer` and checks how the two tests grade them: a likely
 * secret, some other value in clear, or nothing but references and harmless arguments.
 */
import { expect, it } from 'vitest';
import { hasPlainSecret, hasPlainValue, readServer } from './mcpServer.ts';

it.each([
  [{ command: 'npx', args: ['--token', 'abc'] }, 'secret'],
  [{ command: 'npx', args: ['--api-key=abc'] }, 'secret'],
  [{ command: 'npx', args: ['postgres://me:abc@db/shop'] }, 'secret'],
  [{ command: 'npx', args: ['--token', '${TOKEN}', '-y', '--port=80'] }, 'none'],
  [{ command: 'npx', env: { LEVEL: 'info' } }, 'value'],
  [{ command: 'npx', env: { STOCK_KEY: 'abc' } }, 'secret'],
  [{ url: 'https://mcp.test/?api_key=abc' }, 'secret'],
  [{ url: `https://mcp.test/s/${'a1'.repeat(12)}/mcp` }, 'secret'],
  [{ url: 'https://mcp.test/?api_key=${KEY}&page=2' }, 'none'],
  [{ url: 'https://mcp.test', headers: { Authorization: 'Bearer ${TOKEN}' } }, 'none'],
])('%j holds in clear: %s', (configured, found) => {
  const server = readServer(configured)!;
  // `hasPlainValue` is true for secrets too, so it has to be asked second; otherwise no row could
  // give `secret`.
  const holds = hasPlainSecret(server) ? 'secret' : hasPlainValue(server) ? 'value' : 'none';
  expect(holds).toBe(found);
});
