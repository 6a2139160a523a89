import { kelvaneOperations } from '@qd/contracts/operations.ts';
import { describe, expect, it } from 'vitest';
import { matchOperation } from './router.ts';

describe('matchOperation', () => {
  it('finds every operation of the table by its own address', () => {
    const specs = Object.values(kelvaneOperations).filter(({ webSocket }) => !webSocket);
    for (const { id, method, path } of specs) {
      const address = path.replaceAll(/\{(\w+)\}/g, '$1%3A1');
      expect(matchOperation(method, address)?.id).toBe(id);
    }
  });

  it.each([
    ['POST', '/v1/sessions/a%2Fb:stop-turn', 'session.StopTurn', { session_id: 'a%2Fb' }],
    ['PUT', '/v1/me/model-config/auto-fallback', 'account.SetAutoSourceFallback', {}],
    ['GET', '/v1/connectors/catalog', 'connector.ListConnectorCatalog', {}],
    [
      'POST',
      '/v1/sessions/s/messages/7:edit',
      'session.EditMessage',
      { session_id: 's', seq: '7' },
    ],
    ['GET', '/v1/sessions/s/', undefined, undefined],
    ['GET', '/v1/sessions/s:stop-turn', undefined, undefined],
    ['GET', '/xwell-known/jwks.json', undefined, undefined],
  ])('%s %s is %s', (method, path, id, fields) => {
    expect(matchOperation(method, path)).toEqual(id && expect.objectContaining({ id, fields }));
  });
});
