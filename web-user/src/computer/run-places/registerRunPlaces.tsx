import { joinUndos } from '@qd/core/undos.ts';
import type { AppServices } from '#app/appServices.ts';
import { NewTaskRunLocation } from './NewTaskRunLocation.tsx';
import { RunLocationChip } from './RunLocationChip.tsx';

export interface RunPlaceOptions {
  /** Tasks can work on devices. */
  exec: boolean;
  /** Whole tasks can run on this computer. */
  harness: boolean;
}

/** Shows where tasks run, and lets the user choose it for new ones. Returns the undo. */
export function registerRunPlaces(
  { registries: { slots } }: Pick<AppServices, 'registries'>,
  { exec, harness }: RunPlaceOptions,
): () => void {
  return joinUndos([
    slots.register({
      id: 'localrun.newTaskRunLocation',
      slot: 'composer.newTaskRunLocation',
      render: (props) => <NewTaskRunLocation {...props} exec={exec} harnessEntry={harness} />,
    }),
    slots.register({
      id: 'localrun.runLocationChip',
      slot: 'session.runLocation',
      render: ({ session }) => (
        <RunLocationChip
          key={session.session_id}
          session={session}
          exec={exec}
          harnessEntry={harness}
        />
      ),
    }),
  ]);
}
