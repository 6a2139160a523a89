import { createContext } from 'react';

/**
 * Opens what a document means by an address without a host, such as `docs/setup.md`. The page itself
 * has nothing there, so without an opener such a link is only words.
 */
export const LinkedFileContext = createContext<((address: string) => void) | undefined>(undefined);

/** The path in a project that a document means, by its own path and the address in it. */
export function linkedPath(documentPath: string, address: string): string {
  const base = documentPath.split('/').map(encodeURIComponent).join('/');
  const { pathname } = new URL(address, `https://project.invalid/${base}`);
  const path = pathname.replace(/^\/|\/$/g, '');
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
