import type { LocalSession } from '@qd/core/platform/localImport.ts';

let count = 0;

/** For tests: a session of its own each time. */
export function fakeLocalSession(fields: Partial<LocalSession> = {}): LocalSession {
  count += 1;
  return {
    ...{ id: `local-${count}`, originalSessionId: `original-${count}`, source: 'claude_code' },
    ...{ projectDir: '-u-tea', modifiedAt: 0, messageCount: 1, byteSize: 1, tooLarge: false },
    ...fields,
  };
}
