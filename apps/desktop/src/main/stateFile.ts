import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { createOrder } from '@qd/core/inOrder.ts';
import { parseJson } from '@qd/core/json.ts';
import { replaceFile } from '@qd/shell/replaceFile.ts';

const orders = new Map<string, ReturnType<typeof createOrder>>();

/**
 * Replaces a small file whole, readable by its owner alone: a crash leaves the old text or the new
 * one. Writes of one file happen one after another.
 */
export function writeStateFile(file: string, text: string): Promise<void> {
  const inOrder = orders.get(file) ?? createOrder();
  orders.set(file, inOrder);
  return inOrder(async () => {
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(`${file}.tmp`, text, { mode: 0o600, flush: true });
    replaceFile(`${file}.tmp`, file);
  });
}

export function writeJsonFile(file: string, value: unknown): Promise<void> {
  return writeStateFile(file, `${JSON.stringify(value)}\n`);
}

/** Undefined for a file that is missing, unreadable or no JSON: its defaults apply then. */
export async function readJsonFile(file: string): Promise<unknown> {
  try {
    return parseJson(await readFile(file, 'utf8'));
  } catch {
    return undefined;
  }
}
