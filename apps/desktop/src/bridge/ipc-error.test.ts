import { expect, it } from 'vitest';
import { cleanIpcError } from './ipc-error.ts';

it.each([
  ["Error invoking remote method 'window:close': Error: 主窗口不存在", '主窗口不存在'],
  ["Error invoking remote method 'files:stat': TypeError: CANCELLED: 已取消", 'CANCELLED: 已取消'],
  [
    'Error: stays, since no wrapper stands before it',
    'Error: stays, since no wrapper stands before it',
  ],
])('%s', (message, cleaned) => {
  expect(cleanIpcError(new Error(message)).message).toBe(cleaned);
});
