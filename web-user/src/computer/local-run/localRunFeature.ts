/*
 * Registers what tasks on this computer add to the app and returns one undo for all of it. Five
 * parts are always registered; the two flags from `RELEASE_FEATURES` decide on the runner pane,
 * the access requests and the device links.
 */
import { joinUndos } from '@qd/core/undos.ts';
import type { Feature } from '#app/feature.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { registerAccessRequests } from '../access-requests/index.ts';
import { registerDeviceLinks, registerFolderAccess } from '../device-links/index.ts';
import { registerHandoffs } from '../handoff/index.ts';
import { registerMachinesPane } from '../machines/pane/index.ts';
import { registerRunPlaces } from '../run-places/index.ts';
import { registerRunNotices } from './notices/registerRunNotices.tsx';
import { registerRunnerPane } from './runner/registerRunnerPane.tsx';

/** Tasks that work on this computer and other devices. */
export const localRunFeature: Feature = {
  name: 'localrun',
  register(app) {
    const { d2Exec: exec, d1Harness: harness } = RELEASE_FEATURES;
    const undos = [
      registerRunPlaces(app, { exec, harness }),
      registerFolderAccess(app),
      registerMachinesPane(app.registries, { exec }),
      registerRunNotices(app),
      registerHandoffs(app),
    ];
    // The notices work without this pane: they look it up by id when they render, and drop their
    // button if it isn't registered.
    if (harness) undos.push(registerRunnerPane(app.registries));
    if (exec) undos.push(registerAccessRequests(app), registerDeviceLinks(app));
    return joinUndos(undos);
  },
};
