import { randomUuid } from '../platform/auth/deviceId.ts';

/**
 * Names requests to the service. One that is sent again keeps its key, so that it makes nothing a second
 * time; another one gets another key, and not the answer to the first.
 */
export function createRequestKeys(newKey = randomUuid): (request: object) => string {
  const keys = new Map<string, string>();
  return (request) => {
    const asked = JSON.stringify(request);
    const key = keys.get(asked) ?? newKey();
    keys.set(asked, key);
    return key;
  };
}
