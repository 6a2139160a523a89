import type { DesktopLink, DesktopStatus } from '@qd/contracts/desktop.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { FrameLinkPhase } from './frameLink.ts';

/** One view's connection to the cloud server's desktop, as the view sees it. */
export interface Desk {
  /** `none`: no cloud server runs. `idle`: the view isn't shown. */
  phase: DeskConnection['phase'] | 'none' | 'idle';
  link?: DesktopLink;
  /** Present exactly while this view has mouse and keyboard. */
  ctl?: DeskControl;
  /** As last seen. */
  status?: DesktopStatus;
  /** Somebody else had control when this view opened. */
  otherControl?: boolean;
  /** The desktop is coming up; the view connects by itself. */
  starting: boolean;
  notReady?: boolean;
  /** Connected, but the desktop isn't itself yet. */
  preparing?: boolean;
  /** The desktop has failed, and nothing can be done here until it is back. */
  failed?: boolean;
  timedOut?: boolean;
  error?: string;
  /** Shown for a while above the picture. */
  notice?: string;
  /** The same notice as it stands in the table of texts, to tell it from others. */
  noticeMsg?: TextPair;

  /** How the frame gets on with its page. */
  conn: FrameLinkPhase;
  frame: DeskFrameState;
  /** Why the page in the frame didn't connect, where that is likely known. */
  failedHint?: string;

  connect: () => void;
  /** Resolves to whether this view has control now. */
  take: () => Promise<boolean>;
  /** Hands control back and goes on watching. */
  release: () => Promise<void>;
  /** Tries again after `conn` has given up. */
  retry: () => void;
  frameLoaded: (number: number) => void;
  /** A frame is there, or gone. */
  registerFrame: (number: number, frame: DeskFrame | null) => void;
  /** The link has been loaded, and can't be loaded again. */
  linkUsed: () => boolean;
  /** Gets another link if this one is used. Resolves to false when there is none to be had. */
  renew: () => Promise<boolean>;
}

export interface DeskControl {
  /** The number of the grant. */
  epoch: number;
  /** Since when, in epoch milliseconds. */
  at: number;
}

export type DeskFrame = Pick<HTMLIFrameElement, 'contentWindow'>;

/** The frames that show the desktop, one above the other. */
export interface DeskFrameState {
  /** The newest one. */
  nonce: number;
  /** The one in view. Newer ones wait until they have something to show. */
  committed: number;
  /** From the bottom up. */
  layers: readonly DeskLayer[];
}

export interface DeskLayer {
  number: number;
  url: string;
}

/** How far a view has come with the service. */
export type DeskConnection =
  | { phase: 'connecting'; starting?: boolean; notReady?: boolean }
  | LiveConnection
  | { phase: 'error'; error: TextPair; failed?: boolean; timedOut?: boolean }
  | { phase: 'unsupported' };

export interface LiveConnection {
  phase: 'on';
  link: DesktopLink;
  ctl?: DeskControl | undefined;
  status?: DesktopStatus | undefined;
  otherControl?: boolean;
  preparing?: boolean;
  /** The desktop has been ready since this view opened. */
  hasBeenReady?: boolean;
}
