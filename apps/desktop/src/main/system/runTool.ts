import { execFile } from 'node:child_process';

export interface ToolLimits {
  timeoutMs: number;
  maxOutputBytes: number;
}

/** What a system tool prints. Fails when it can't run, fails itself or breaks a limit. */
export type RunTool = (file: string, args: string[], limits: ToolLimits) => Promise<string>;

export const runTool: RunTool = (file, args, { timeoutMs, maxOutputBytes }) =>
  new Promise((resolve, reject) => {
    const options = { timeout: timeoutMs, maxBuffer: maxOutputBytes };
    execFile(file, args, options, (error, output) => (error ? reject(error) : resolve(output)));
  });
