/** A secret or a variable of a project or workspace, without its value. */
export interface SecretMeta {
  secret_id: string;
  name: string;
  scope: 'project' | 'workspace';
  /** The project or the workspace. */
  scope_id: string;
  /** Nobody sees its value again. False for a variable. */
  sensitive?: boolean;
  /** What may be shown of a value that isn't sensitive. */
  masked_value?: string;
}

export interface ListSecretsResponse {
  secrets?: SecretMeta[];
}
