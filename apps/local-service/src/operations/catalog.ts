/*
 * Serves what clients choose from: manifests, project templates in the caller's language, and the
 * capabilities of each harness. The first two come straight from imported tables. Capabilities
 * also depend on the workspace's environment, whose state decides whether the full record goes out
 * or one without the entries that can't be known yet.
 */
import { HARNESS_IDS } from '@qd/contracts/common.ts';
import type { EffectiveCapabilities } from '@qd/contracts/capabilities.ts';
import type { ListProjectTemplatesResponse } from '@qd/contracts/project.ts';
import { capabilitiesOf } from '../capabilities.ts';
import { MANIFESTS } from '../modelCatalog.ts';
import { owns, ServiceError, type OperationHandlers } from '../operation.ts';
import { readText } from '../params.ts';
import { workspaceOf } from '../people.ts';
import { PROJECT_TEMPLATES } from '../projectTemplates.ts';
import { environments } from './workspace.ts';

export const catalogHandlers = {
  'catalog.ListManifests': () => ({ items: MANIFESTS }),

  'catalog.ListProjectTemplates': (_params, { language }): ListProjectTemplatesResponse => ({
    templates: PROJECT_TEMPLATES.map(({ template, name, description, runtime }) => ({
      template,
      name: name[language],
      description: description[language],
      runtime,
    })),
  }),

  'catalog.GetEffectiveCapabilities'(params, context) {
    const { state, user } = context;
    const workspaceId = readText(params, 'workspace_id') ?? workspaceOf(state, user)?.workspace_id;
    if (!owns(context, workspaceId)) throw new ServiceError('NOT_FOUND');
    const harness = readText(params, 'harness');
    // A workspace without an environment yields '', which isn't in the set and so counts as not
    // reported.
    const hasReported = REPORTING_STATES.has(environments(state).get(workspaceId!)?.state ?? '');
    // Without a requested harness each id is compared with itself and passes. An unknown harness
    // matches nothing and gives an empty list, not an error.
    const items = HARNESS_IDS.filter((id) => id === (harness ?? id)).map((id) =>
      effectiveCapabilities(id, hasReported),
    );
    return { items };
  },
} satisfies OperationHandlers;

/** A cloud server tells what its agents can do once it has run. */
const REPORTING_STATES: ReadonlySet<string> = new Set(['running', 'retained', 'replacing']);

/**
 * Unknown capabilities are omitted, not set to false, and `reported` tells the client which kind
 * of record it has.
 */
function effectiveCapabilities(harness: string, reported: boolean): EffectiveCapabilities {
  if (reported) return { harness, reported, capabilities: capabilitiesOf(harness) };
  // These two depend on the versions that the server has.
  const {
    supports_ultracode: _ultracode,
    supports_local_exec: _localExec,
    ...known
  } = capabilitiesOf(harness);
  return { harness, reported, capabilities: known };
}
