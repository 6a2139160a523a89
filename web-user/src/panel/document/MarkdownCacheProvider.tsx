/*
 * Shares one least-recently-used store of parsed trees with all components below the provider,
 * keyed by the full Markdown text, so equal texts get the same tree. Nothing here parses: the
 * reader of the hook looks up and fills the store.
 */
import { createLruCache, type LruCache } from '@qd/core/lruCache.ts';
import { createContext, useContext, useState, type ReactNode } from 'react';
import type { ElementTree } from './trees.ts';

/** Parsed documents, found by their text. */
export type MarkdownCache = LruCache<string, ElementTree>;

const MAX_DOCUMENTS = 600;

const MarkdownCacheContext = createContext<MarkdownCache | undefined>(undefined);

export interface MarkdownCacheProviderProps {
  cache?: MarkdownCache;
  children: ReactNode;
}

/** Lets a document that was shown before show again at once. */
export function MarkdownCacheProvider({ cache, children }: MarkdownCacheProviderProps) {
  const [ownCache] = useState(() =>
    createLruCache<string, ElementTree>({ maxEntries: MAX_DOCUMENTS }),
  );
  return <MarkdownCacheContext value={cache ?? ownCache}>{children}</MarkdownCacheContext>;
}

/**
 * Undefined outside a provider; `Markdown` then parses without keeping the result.
 */
export function useMarkdownCache(): MarkdownCache | undefined {
  return useContext(MarkdownCacheContext);
}
