const RELOADED_KEY = 'qd-chunk-reloaded';

/** How browsers, and the loader of the styles, say that a part of the interface could not be loaded. */
const CHUNK_ERROR =
  /Failed to fetch dynamically imported module|Importing a module script failed|error loading dynamically imported module|ChunkLoadError|Unable to preload CSS/i;

export function isChunkLoadError(error: unknown): boolean {
  return CHUNK_ERROR.test(
    error instanceof Error ? `${error.name} ${error.message}` : String(error),
  );
}

/**
 * Reloads the page, as a newer version may have taken the place of the code that is missing. Once for
 * each tab, so that a lasting failure leads to a message and not to a loop. Answers whether it does.
 */
export function reloadOnceAfterChunkError(): boolean {
  try {
    if (sessionStorage.getItem(RELOADED_KEY) !== null) return false;
    sessionStorage.setItem(RELOADED_KEY, String(Date.now()));
  } catch {
    return false;
  }
  pageReloader.reload();
  return true;
}

export const pageReloader = { reload: (): void => window.location.reload() };
