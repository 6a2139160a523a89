/*
 * Lists the steps that provisionState derives for three server states, and opens the sheet for the
 * one whose button is pressed. The button puts that environment into state, the context passes it
 * on, and ProvisionSheetHost reads it from there. Closing the sheet clears the environment again.
 */
import type { Environment } from '@qd/contracts/workspace.ts';
import { useState } from 'react';
import { ProvisionSheetHost, provisionState } from '#server/provision/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';

/**
 * The state is both the key and the label of a button, so each may appear once.
 */
const ENVIRONMENTS: Environment[] = [
  { state: 'provisioning' },
  { state: 'replacing' },
  { state: 'failed', failure_reason: 'No capacity' },
];

/** The sheet of each state that a cloud server may be in while an action waits for it. */
export default function Provision() {
  // The steps are in the language of the moment.
  useT();
  const [env, setEnv] = useState<Environment | null>(null);
  // Whether the sheet is open follows from env, so the two can't disagree. Only these members
  // exist; the cast below hides the rest from the compiler.
  const workspace: Partial<WorkspaceState> = {
    env,
    reloadEnv: async () => undefined,
    provision: {
      sheet: env !== null,
      done: false,
      // Clearing env is what closes the sheet, as there is no separate flag.
      closeSheet: () => setEnv(null),
      closeDone: () => undefined,
    },
  };
  return (
    <WorkspaceContext value={workspace as WorkspaceState}>
      {ENVIRONMENTS.map((shown) => (
        <div key={shown.state} className="gal-group">
          <Button onClick={() => setEnv(shown)}>{shown.state}</Button>
          <ul>
            {provisionState(shown).steps.map(({ key, label, state, hint }) => (
              <li key={key}>
                {label}: {state} <small>{hint}</small>
              </li>
            ))}
          </ul>
        </div>
      ))}
      <ProvisionSheetHost />
    </WorkspaceContext>
  );
}
