/** What an API call or the realtime connection signs in with. */
export interface KelvaneToken {
  access_token: string;
  /** Epoch milliseconds. */
  expires_at: number;
  user_id: string;
}

export interface RefreshCause {
  /** Named by the service, for instance `device_revoked`. */
  reason?: string;
}

/** The owner of the sign-in, as the API client sees it. */
export interface ApiAuth {
  /** In `cookie` mode calls carry no token. May change with sign-in, so read it on every use. */
  readonly mode: 'memory' | 'cookie' | 'token';
  getToken: () => Promise<KelvaneToken | null>;
  /** Given the token that the failed call carried. True means: send the call again. */
  refresh: (failed?: KelvaneToken | null, cause?: RefreshCause) => Promise<boolean>;
  /** A call has finally failed for want of a sign-in. */
  onUnauthenticated: () => void;
  onChange?: (listener: (signedIn: boolean) => void) => () => void;
}

export interface PlatformAuth extends ApiAuth {
  setToken: (token: KelvaneToken | null) => void;
  signIn: () => void;
  signOut: () => Promise<void>;
  onChange: (listener: (signedIn: boolean) => void) => () => void;
  onRetry?: HostTokenSource['onRetry'];
}

/** A host that signs in for the page and hands it tokens. */
export interface HostTokenSource {
  kind: 'host';
  /** Null when nobody is signed in at the host. */
  getToken: () => Promise<KelvaneToken | null>;
  /** The service refused the last token, or the user asks to sign in. */
  onUnauthenticated?: (cause?: RefreshCause) => void;
  /** The host couldn't get a token, and is asked again after a while. Returns the listener's removal. */
  onRetry?: (listener: () => void) => () => void;
}
