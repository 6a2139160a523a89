import { expect, it } from 'vitest';
import { egressGuardText } from './egressGuard.ts';

it('lists what was blocked and why a custom model does not answer', () => {
  const text = egressGuardText({
    kind: 'blocked',
    scope: 'machine',
    targets: [
      { addr: 'fd00::1', port: 80, label: 'metadata', count: 2 },
      { addr: '10.0.0.1', port: 443, label: 'toString', count: 1, model_base_url: true },
    ],
    more: 3,
  });

  expect(text.en).toBe(
    'Blocked access to private or metadata addresses on this cloud server: [fd00::1]:80 (cloud metadata) ×2, 10.0.0.1:443 (restricted address) ×1, plus 3 more. Your custom model URL points to a private network, which a cloud server can’t reach',
  );
  expect(text.zh).toMatch(
    /^这台云主机上已拦截访问内网 \/ 元数据地址：\[fd00::1\]:80（云厂商元数据）×2、.+，另有 3 次。/,
  );
});

it.each([
  [{ kind: 'blocked' }, 'Blocked access to private or metadata addresses'],
  [
    { kind: 'not_applied', reason: 'no nft' },
    'Network restrictions on this cloud server didn’t take effect (no nft). This turn continues as usual',
  ],
])('tells %o', (record, text) => {
  expect(egressGuardText(record).en).toBe(text);
});
