import { spawn } from 'node:child_process';

/** Some programs start within the launcher and keep it for as long as they run. */
const LAUNCH_TIMEOUT_MS = 3_000;

/** Starts a program that outlives this one. Fails when it can't be started, or soon says that it has failed. */
export async function launch(program: string, args: string[]): Promise<void> {
  await new Promise<void>((resolve, reject) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    const timer = setTimeout(resolve, LAUNCH_TIMEOUT_MS).unref();
    child.on('error', reject);
    child.on('exit', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error(`${program} ended with code ${code}.`));
    });
    child.unref();
  });
}
