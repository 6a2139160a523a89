import { subscribe } from 'node:diagnostics_channel';
import type { Server } from 'node:net';

// Runs in a project's server ahead of its own code: tells the service where it listens, and ends it
// when the service has gone, however that went.
subscribe('tracing:net.server.listen:asyncEnd', (message) => {
  const address = (message as { server: Server }).server.address();
  if (address && typeof address === 'object') process.send?.({ port: address.port });
});
process.on('disconnect', () => process.exit());
// A program that only prints something ends by itself.
process.channel?.unref();
