import type { Limit } from './limits.ts';

export interface Figure extends Limit {
  /** What was measured: a program, a session of some length. */
  subject: string;
  /** What counts: other programs make some rounds slow, and luck makes some fast. */
  median: number;
  best: number;
}

/** One value for each round. */
export type Rounds = readonly number[];

/** Sets what was measured beside its limits. */
export function figures<Name extends string>(
  subject: string,
  limits: Readonly<Record<Name, Limit>>,
  measured: Readonly<Partial<Record<Name, Rounds>>>,
): Figure[] {
  return Object.entries<Rounds | undefined>(measured).map(([name, rounds = []]) => ({
    subject,
    ...limits[name as Name],
    median: atShare(rounds, 0.5),
    best: Math.min(...rounds),
  }));
}

/** The value below which this share of them lies. NaN without any. */
export function atShare(values: readonly number[], share: number): number {
  return values.toSorted((a, b) => a - b)[Math.floor(share * values.length)] ?? NaN;
}

/** Gathers what several rounds measured by its names. */
export function byName<Name extends string>(
  rounds: readonly Readonly<Record<Name, number>>[],
): Record<Name, Rounds> {
  const names = Object.keys(rounds[0] ?? {}) as Name[];
  const entries = names.map((name) => [name, rounds.map((round) => round[name])]);
  return Object.fromEntries(entries) as Record<Name, Rounds>;
}
