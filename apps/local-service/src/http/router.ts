import type { OperationId } from '@qd/contracts/calls.ts';
import {
  kelvaneOperations,
  PENDING_OPERATIONS,
  type OperationSpec,
} from '@qd/contracts/operations.ts';

export interface Match {
  id: OperationId;
  spec: OperationSpec;
  /** What the path carries, still encoded. */
  fields: Record<string, string>;
}

interface Route {
  spec: OperationSpec;
  pattern: RegExp;
}

const specs = [...Object.values(kelvaneOperations), ...Object.values(PENDING_OPERATIONS)];

/** All operations by method; fixed paths stand before those with fields. */
const routes = new Map<string, Route[]>();
for (const spec of specs.toSorted(byFieldCount)) {
  if (spec.webSocket) continue;
  routes.set(spec.method, [...(routes.get(spec.method) ?? []), { spec, pattern: patternOf(spec) }]);
}

export function matchOperation(method: string, path: string): Match | undefined {
  for (const { spec, pattern } of routes.get(method) ?? []) {
    const found = pattern.exec(path);
    if (found) return { id: spec.id as OperationId, spec, fields: { ...found.groups } };
  }
  return undefined;
}

/** A field never holds a colon of its own (it travels as %3A), so `:verb` always ends it. */
function patternOf({ path }: OperationSpec): RegExp {
  const source = path.replaceAll('.', '\\.').replaceAll(/\{(\w+)\}/g, '(?<$1>[^/:]+)');
  return new RegExp(`^${source}$`);
}

function byFieldCount(a: OperationSpec, b: OperationSpec): number {
  return a.path.split('{').length - b.path.split('{').length;
}
