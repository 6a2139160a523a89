import type { RequiredEnv } from '@qd/contracts/envDefinition.ts';
import type { SecretMeta } from '@qd/contracts/secret.ts';
import { isSecret } from '#app/secrets/index.ts';

/** One secret or variable of the review. */
export interface EnvRow {
  /** Stays the same while the user changes the name. */
  id: string;
  /** The name as typed. */
  key: string;
  /** As typed. Always empty for a stored value: nobody sees that again. */
  value: string;
  /** There is a stored value of this name. */
  saved: boolean;
  /** Of the stored value. */
  secretId?: string;
  /** The project lacks it. */
  needs?: boolean;
  /** Where a new value is kept: with the project when absent. */
  scope?: 'project' | 'workspace';
  /** The value is a suggestion that nobody has touched. */
  prefilled?: boolean;
  /** The user has taken it out. */
  isOut?: boolean;
}

export interface EnvReviewForm {
  setup: string;
  start: string;
  /** Stored as secrets, and masked on the screen. */
  secrets: readonly EnvRow[];
  vars: readonly EnvRow[];
}

/** The rows as they are by now, with what the user has typed into them, added and taken out. */
export function rowsByNow(typed: readonly EnvRow[], now: readonly EnvRow[]): readonly EnvRow[] {
  const isNow = ({ id }: EnvRow) => now.some((row) => row.id === id);
  return [
    ...now.map((row) => {
      const own = typed.find(({ id }) => id === row.id);
      if (!own) return row;
      const { key, value, prefilled, isOut } = own;
      return { ...row, ...(!row.saved && { key }), value, prefilled, isOut };
    }),
    ...typed.filter((row) => !row.saved && !isNow(row)),
  ];
}

/** The stored values, then the names that the project lacks, in the order of its definition. */
export function buildEnvRows(
  saved: readonly Pick<SecretMeta, 'name' | 'secret_id' | 'sensitive'>[],
  missing: readonly string[] = [],
  required: readonly RequiredEnv[] = [],
): Pick<EnvReviewForm, 'secrets' | 'vars'> {
  const rows = { secrets: [] as EnvRow[], vars: [] as EnvRow[] };
  for (const secret of saved) {
    const { name, secret_id } = secret;
    const row = { id: name, key: name, value: '', saved: true, secretId: secret_id };
    rows[isSecret(secret) ? 'secrets' : 'vars'].push(row);
  }

  const rankOf = (name: string) => {
    const index = required.findIndex((entry) => entry.name === name);
    return index === -1 ? required.length : index;
  };
  const savedNames = new Set(saved.map(({ name }) => name));
  const names = [...new Set(missing)].filter((name) => !savedNames.has(name));
  for (const name of names.toSorted((a, b) => rankOf(a) - rankOf(b) || a.localeCompare(b))) {
    const entry = required.find((known) => known.name === name);
    const sensitive = entry?.sensitive ?? true;
    const value = (!sensitive && entry?.suggested_value) || '';
    rows[sensitive ? 'secrets' : 'vars'].push({
      id: name,
      key: name,
      value,
      saved: false,
      needs: true,
      scope: entry?.scope_hint === 'workspace' ? 'workspace' : 'project',
      prefilled: value !== '',
    });
  }
  return rows;
}
