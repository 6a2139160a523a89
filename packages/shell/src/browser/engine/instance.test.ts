import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { expect, it, onTestFinished } from 'vitest';
import { publishNote } from './instance.ts';

// Reads as another start does, until the last note.
const READER = `
  const { readFileSync } = require('node:fs');
  const { parentPort, workerData } = require('node:worker_threads');
  const read = () => JSON.parse(readFileSync(workerData, 'utf8')).url;
  read();
  parentPort.postMessage('reading');
  while (read() !== null);
`;

it('never shows a start half a note', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  publishNote(folder, { url: 'http://127.0.0.1:1' });
  const reader = new Worker(READER, {
    eval: true,
    workerData: path.join(folder, 'instance.json'),
  });
  const ended = new Promise((resolve) => reader.on('error', resolve).on('exit', resolve));
  await new Promise((resolve) => reader.once('message', resolve));
  for (let port = 2; port < 3_000; port += 1) {
    publishNote(folder, { url: `http://127.0.0.1:${port}` });
  }
  publishNote(folder, { url: null });
  expect(await ended).toBe(0);
});
