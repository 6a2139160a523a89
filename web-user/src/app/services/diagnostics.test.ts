import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import type { RealtimeMetric } from '@qd/core/realtime/connection/connectionInfo.ts';
import { HttpAbortError } from '@qd/core/runtime.ts';
import { expect, it } from 'vitest';
import { apiFailureDiag, realtimeMetricDiag } from './diagnostics.ts';

const revoked = { code: 'CONFLICT', details: { reason: 'device_revoked' } };
const cut = new TypeError(`${'x'.repeat(300)}\nsecond line`);

it.each([
  [new HttpAbortError(), undefined],
  [
    new ApiError('CONFLICT', 'taken', 409, revoked),
    'api op 失败 status=409 code=CONFLICT reason=device_revoked',
  ],
  [new NetworkError(), 'api op 网络失败'],
  [new NetworkError(undefined, { cause: cut }), `api op 网络失败 TypeError: ${'x'.repeat(200)}`],
  [new RangeError('no'), 'api op 失败 RangeError: no'],
  ['text', 'api op 失败 string'],
])('%s is noted as %s', (error, line) => {
  expect(apiFailureDiag('op', error)).toBe(line);
});

it.each<[RealtimeMetric, string | undefined]>([
  [
    { type: 'dropped', reason: 'heartbeat', connectedMs: 61_700 },
    'realtime 断开 reason=heartbeat 已连 62s',
  ],
  [{ type: 'connected', attempt: 1, elapsedMs: 80 }, undefined],
  [
    { type: 'connected', attempt: 3, elapsedMs: 80, wake: 'resume' },
    'realtime 重连成功 第 3 次 用时 80ms wake=resume',
  ],
  [{ type: 'probe', reason: 'foreground', outcome: 'alive', ms: 9 }, undefined],
])('%j is noted as %s', (metric, line) => {
  expect(realtimeMetricDiag(metric)).toBe(line);
});
