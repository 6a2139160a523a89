import { execFile } from 'node:child_process';

/**
 * What is wrong with the form of a shell script. It is never run: it was written for a cloud server
 * and would change this machine.
 */
export function checkScript(script: string): Promise<string | undefined> {
  return new Promise((resolve) => {
    const shell = execFile('bash', ['-n'], (error, _output, problems) =>
      resolve(error ? problems.trim() || error.message : undefined),
    );
    // A shell that isn't there takes nothing.
    shell.stdin?.on('error', () => undefined);
    shell.stdin?.end(script);
  });
}
