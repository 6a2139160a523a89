import path from 'node:path';
import { startLocalService } from './index.ts';

// Runs the service by itself, with what it kept from the last time.
const folder = path.resolve(import.meta.dirname, '../../../.local');
const service = await startLocalService({
  folder,
  port: Number(process.env.PORT ?? 4100),
  withSamples: true,
});
console.log(`The local service answers at ${service.url} and keeps its state in ${folder}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit()));
}
