/**
 * A script that calls the function in a page. The function must stand alone: imports and names from
 * around it don't exist there.
 */
export function sourceOfCall<Args extends readonly unknown[]>(
  run: (...args: Args) => unknown,
  ...args: Args
): string {
  return `(${run.toString()})(${args.map((arg) => sourceOf(arg)).join(', ')})`;
}

/** Functions cross as their source, everything else as JSON. */
function sourceOf(value: unknown): string {
  return typeof value === 'function' ? value.toString() : (JSON.stringify(value) ?? 'undefined');
}
