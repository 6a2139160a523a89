import { cleanup, configure } from '@testing-library/react';
import { afterEach } from 'vitest';

// Waits end as soon as what they wait for is there; on a busy machine that may take its time.
configure({ asyncUtilTimeout: 5_000 });

afterEach(() => {
  cleanup();
});
