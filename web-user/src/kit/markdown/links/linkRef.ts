import type { Language } from '@qd/core/text.ts';

/** What a link to a well-known site leads to. */
export interface LinkRef {
  site: 'github' | 'reddit' | 'x' | 'youtube';
  kind: string;
  /** Stands in the chip. */
  label: string;
  /** The tooltip's main line. */
  full: string;
  /** The author's own words, where there are any, say more than the label. */
  soft: boolean;
  /** Follows the label in a quieter colour. */
  sub?: string;
}

/** An address on one of the sites, taken apart. */
export interface SiteAddress {
  /** The parts of the path, decoded. */
  segments: string[];
  hash: string;
  lang: Language;
  /** The project's repository as owner and name. */
  repo: string;
}

type RefFields = Pick<LinkRef, 'site' | 'kind' | 'label'> & Partial<LinkRef>;

export function linkRef({ full, soft = false, ...fields }: RefFields): LinkRef {
  return { ...fields, full: full ?? fields.label, soft };
}
