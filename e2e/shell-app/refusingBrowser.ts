import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { findBrowser } from '@qd/shell/browser/engine/findBrowser.ts';

/** A browser that doesn't know the kind of page in which the app shows everything. */
export async function refusingBrowser(folder: string): Promise<{ CHROMIUM: string }> {
  const program = path.join(folder, 'refusing-browser');
  const script = `#!/bin/bash
for flag; do [[ $flag == --enable-features=* ]] || flags+=("$flag"); done
exec ${findBrowser()} "\${flags[@]}"`;
  await writeFile(program, script, { mode: 0o755 });
  return { CHROMIUM: program };
}
