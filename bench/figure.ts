import type { Limit } from './limits.ts';

export interface Figure extends Limit {
  /** What was measured: a program, a session of some length. */
  subject: string;
  measured: number;
}

/** Sets what was measured beside its limits. */
export function figures<Name extends string>(
  subject: string,
  limits: Readonly<Record<Name, Limit>>,
  measured: Readonly<Partial<Record<Name, number>>>,
): Figure[] {
  const names = Object.keys(measured) as Name[];
  return names.map((name) => ({ subject, ...limits[name], measured: measured[name] ?? NaN }));
}
