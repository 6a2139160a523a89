import type { EnvDefinition, ListEnvDefinitionsResponse } from '@qd/contracts/envDefinition.ts';
import { projectOf, type OperationHandlers } from '../operation.ts';
import { defineTable } from '../state.ts';

export const envDefinitions = defineTable<EnvDefinition>('env-definitions');

/** How projects are set up on the cloud server. */
export const environmentHandlers: OperationHandlers = {
  'project.ListEnvDefinitions'(params, context): ListEnvDefinitionsResponse {
    const { project_id } = projectOf(params, context);
    const all = [...envDefinitions(context.state).values()];
    return { definitions: all.filter((definition) => definition.project_id === project_id) };
  },
};
