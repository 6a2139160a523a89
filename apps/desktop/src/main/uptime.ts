import { uptime } from 'node:os';

/** Milliseconds since this computer started. They go on while it sleeps, and nobody can set them. */
export const uptimeMs = (): number => uptime() * 1000;
