/** A link through which others reach a running site or a file of a project. */
export interface Share {
  share_id: string;
  kind: 'site' | 'file';
  /** The port of a site, the path of a file. */
  target: number | string;
  scope: ShareScope;
  status: 'active' | 'paused' | 'revoked' | 'expired' | 'taken_down';
  expires_at: string;
  /** Holds the access token, so only the answer that creates the share has it. */
  share_url?: string;
}

/** Who can open a share: its owner, whoever has the link, everybody. */
export type ShareScope = 'self' | 'link' | 'public';

/** What a share leads to: a running site, at one of its pages, or a file. */
export type ShareTarget = { project_id: string } & (
  | { kind: 'site'; port: number; path?: string }
  | { kind: 'file'; path: string }
);

export type CreateShareRequest = ShareTarget & {
  scope: ShareScope;
  /** From 1 to 30. */
  expires_in_days: number;
};

export interface ListSharesResponse {
  items: Share[];
}
