/** The page's local storage, where it has one and may use it. */
export function pageLocalStorage(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    // A page without an origin of its own is refused.
    return undefined;
  }
}

/** The storage that lasts as long as the window, where the page may use it. */
export function pageSessionStorage(): Storage | undefined {
  try {
    return globalThis.sessionStorage;
  } catch {
    // As above.
    return undefined;
  }
}

export function readLocalStorage(
  store: Pick<Storage, 'getItem'> | undefined,
  key: string,
): string | undefined {
  try {
    return store?.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
}

/** False when the value couldn't be kept. */
export function writeLocalStorage(
  store: Pick<Storage, 'setItem'> | undefined,
  key: string,
  value: string,
): boolean {
  try {
    store?.setItem(key, value);
    return store !== undefined;
  } catch {
    // Full, or closed to this page.
    return false;
  }
}
