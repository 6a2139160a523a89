// What can be done with a session from wherever it shows.

export { lastForkPoint, useForkPoints, type ForkPoints } from './forkPoints.ts';
export { forkTexts } from './forkTexts.ts';
export { useForkSession, type ForkSession } from './useForkSession.ts';
