/** What listens on a project's machine: the answer of `preview.ListPorts`. */
export interface ListPreviewPortsResponse {
  ports: PreviewPort[];
  previews: PortPreview[];
}

export interface PreviewPort {
  port: number;
  protocol: 'http' | 'ws' | 'unknown' | (string & {});
  name?: string;
  process?: string;
  /** The session whose agent started the server. */
  session_id?: string;
}

/** How a chat links to a port. */
export interface PortPreview {
  port: number;
  /** A preview link, with the title of the site. */
  preview_url: string;
  session_id?: string;
}

/** A server of a project came or went: the payload of the user event `preview.ports_changed`. */
export interface PreviewPortsChangedEvent {
  project_id: string;
  added: number[];
  ports: PortPreview[];
}

export interface OpenSiteRequest {
  project_id: string;
  port: number;
  path?: string;
  /** The address is for a frame in the app, so the preview's shell page answers there. */
  frame?: boolean;
}

export interface OpenFileRequest {
  project_id: string;
  path: string;
}

/** Where a site or a file can be opened: the answer of `preview.OpenSite` and `OpenFile`. */
export interface PreviewLink {
  url: string;
}
