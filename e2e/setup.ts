import { build } from '../tools/build.ts';

/** Builds all that the tests open. */
export default async function setup(): Promise<void> {
  await build(['web', 'desktopPage', 'host']);
}
