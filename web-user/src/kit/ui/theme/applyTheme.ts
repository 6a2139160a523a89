import type { PaletteId, ThemeMode } from './palettes.ts';

// The style sheet reads the theme from attributes of the root element: `data-palette`, and
// `data-theme` for the scheme in force. `data-theme-preference` keeps what the user chose.

export interface ThemeOptions {
  /** The document's root by default. */
  el?: HTMLElement;
  /** Without a family the default colours apply. */
  family?: PaletteId;
  /** `auto` and `system` follow the system. */
  scheme?: ThemeMode | 'system';
}

/** The page follows the system's scheme at most once. */
let stopFollowing: () => void = () => undefined;

/** Applies a theme in place of the one before. Returns the end of following the system. */
export function applyTheme({
  el = document.documentElement,
  family,
  scheme = 'system',
}: ThemeOptions = {}): () => void {
  stopFollowing();
  stopFollowing = () => undefined;
  delete el.dataset.uiTheme;

  if (!family) {
    delete el.dataset.palette;
    delete el.dataset.themePreference;
    if (scheme === 'system') delete el.dataset.theme;
    else el.dataset.theme = scheme;
    return stopFollowing;
  }

  const isFixed = scheme === 'light' || scheme === 'dark';
  el.dataset.palette = family;
  el.dataset.themePreference = isFixed ? scheme : 'auto';
  if (isFixed) el.dataset.theme = scheme;
  else stopFollowing = followSystem(el);
  return stopFollowing;
}

function followSystem(el: HTMLElement): () => void {
  if (typeof matchMedia === 'undefined') {
    el.dataset.theme = 'light';
    return () => undefined;
  }
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const follow = () => {
    el.dataset.theme = dark.matches ? 'dark' : 'light';
  };
  follow();
  dark.addEventListener('change', follow);
  return () => dark.removeEventListener('change', follow);
}
