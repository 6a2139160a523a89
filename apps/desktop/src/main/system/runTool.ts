import { execFile } from 'node:child_process';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

export interface ToolLimits {
  timeoutMs: number;
  maxOutputBytes: number;
  /** A file that it reads as its input. By that it ends with this process, however this ends. */
  input?: string;
}

/** What a system tool prints. Fails when it can't run, fails itself or breaks a limit. */
export type RunTool = (file: string, args: string[], limits: ToolLimits) => Promise<string>;

export const runTool: RunTool = (file, args, { timeoutMs, maxOutputBytes, input }) =>
  new Promise((resolve, reject) => {
    const options = { timeout: timeoutMs, maxBuffer: maxOutputBytes };
    const { stdin } = execFile(file, args, options, (error, output) =>
      error ? reject(error) : resolve(output),
    );
    // A tool that ends before its input says itself why.
    if (input !== undefined && stdin) pipeline(createReadStream(input), stdin).catch(() => {});
  });
