import {
  PREVIEW_PREPARE_RETRIES,
  previewStatusView,
  type PreviewShellMessage,
} from '../preview/model/index.ts';

/**
 * Where the preview of a site stands that opens in a dialog.
 *
 *   preparing → ready
 *       ├─────→ blocked   the site may not be shown in the app
 *       └─────→ failed    after some attempts, until the user asks for more
 */
export interface SitePreviewState {
  readonly view: 'preparing' | 'ready' | 'failed' | 'blocked';
  /** Each attempt opens the site afresh. */
  readonly attempt: number;
  /** Attempts that began by themselves. */
  readonly retries: number;
}

export type SitePreviewEvent =
  /** An attempt came to nothing. It may be an older one. */
  | { type: 'gone'; attempt: number }
  | { type: 'shell'; message: PreviewShellMessage }
  | { type: 'blocked' }
  | { type: 'reconnect' };

export const NEW_SITE_PREVIEW: SitePreviewState = { view: 'preparing', attempt: 0, retries: 0 };

export function sitePreviewReducer(
  state: SitePreviewState,
  event: SitePreviewEvent,
): SitePreviewState {
  const { view, attempt, retries } = state;
  if (event.type === 'reconnect') return { view: 'preparing', attempt: attempt + 1, retries: 0 };
  if (view !== 'preparing') return state;

  switch (event.type) {
    case 'blocked':
      return { ...state, view: 'blocked' };
    case 'gone':
      if (event.attempt !== attempt) return state;
      if (retries === PREVIEW_PREPARE_RETRIES) return { ...state, view: 'failed' };
      return { view, attempt: attempt + 1, retries: retries + 1 };
    case 'shell':
      if (event.message.kind === 'location') return { ...state, view: 'ready' };
      return afterStatus(state, previewStatusView(event.message.status));
  }
}

function afterStatus(
  state: SitePreviewState,
  view: ReturnType<typeof previewStatusView>,
): SitePreviewState {
  if (view === 'block' || view === 'auth') return { ...state, view: 'blocked' };
  // The page around the site is there; the site itself will tell where it is.
  if (view === 'load') return state;
  return sitePreviewReducer(state, { type: 'gone', attempt: state.attempt });
}
