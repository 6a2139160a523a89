import { generateKeyPairSync } from 'node:crypto';
import { createReadStream } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { onTestFinished } from 'vitest';

/** Those of an app's maker: `updateKey` is built into the app, `signingKey` signs its packages. */
export function newKeys() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  return {
    updateKey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    signingKey: privateKey.export({ type: 'pkcs8', format: 'pem' }) as string,
  };
}

/** Serves the folder from which apps fetch their updates, until the test ends. Gives its address. */
export async function serveFeed(folder: string): Promise<string> {
  const server = http.createServer(({ url = '' }, response) => {
    createReadStream(path.join(folder, url))
      .on('error', () => response.writeHead(404).end())
      .pipe(response);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
