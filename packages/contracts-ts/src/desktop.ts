// The live desktop of a workspace's cloud server.

/** The answer of `preview.GetDesktopStatus`. */
export interface DesktopStatus {
  state: 'ready' | 'starting' | 'unknown' | 'stopped' | 'failed' | (string & {});
  /** Who has mouse and keyboard. Absent while nobody has. */
  controller?: DesktopController;
  /** The number of the last grant of control; each grant gets a higher one. */
  control_epoch?: number;
  /** How many tasks agents have under way on the server. */
  running_tasks?: number;
  running_task_list?: DesktopTask[];
  /** Of today, in bytes. */
  traffic_used_bytes?: number;
  traffic_limit_bytes?: number;
}

export interface DesktopController {
  /** The caller has control, in whichever window. */
  self?: boolean;
}

export interface DesktopTask {
  session_id: string;
  title?: string;
}

export interface OpenDesktopRequest {
  workspace_id: string;
  /** `control` takes mouse and keyboard, from whoever has them. */
  mode: 'view' | 'control';
  /** Around the service's relay. */
  route?: 'direct';
}

/** Where the desktop can be looked at: the answer of `preview.OpenDesktop`. */
export interface DesktopLink {
  /** A page for a frame. It can be loaded once. */
  url: string;
  /** Absent means direct. */
  route?: 'relay' | 'direct';
  /** The grant that came with the mode `control`. */
  control_epoch?: number;
}

/** The answer of `preview.GetDesktopSnapshot`. */
export interface DesktopSnapshot {
  content_type: string;
  image_base64: string;
}

/** Somebody took or lost control: the payload of the user event `desktop.control_changed`. */
export interface DesktopControlChangedEvent {
  workspace_id?: string;
}

/** Why a desktop can't be opened, in the details of an `ENV_NOT_READY`. */
export type DesktopRefusal = 'desktop_not_ready' | 'desktop_failed' | 'runtime_outdated';

/** What the page behind a link posts to the window around it. */
export type DesktopPageMessage =
  | { action: 'connection_state'; value: 'connected' | (string & {}) }
  /** The stream has ended for want of input. */
  | { action: 'idle_session_timeout' }
  | {
      qd: 'desktop';
      /** `reauth` asks for a new link. `limited` with 409: another view has taken control. */
      state: 'unavailable' | 'reauth' | 'limited';
      /** The HTTP status behind it. */
      status?: number;
      /** In lower-case letters, digits and underscores. Those of the relay begin with `relay_`. */
      reason?: string;
    };
