/** A session moved to another project. The ids are absent where there is no project. */
export interface RegroupNote {
  kind: string;
  from?: string;
  to?: string;
  run?: string;
}
