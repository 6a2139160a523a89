import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { createPageMemory } from '#app/pageMemory.ts';

/** Asks the service for the address of a picture. It is good for a while only. */
export type SignUrl = () => Promise<string>;

export interface SignedUrl {
  /** Undefined until there is one. */
  url: string | undefined;
  /** The picture can't be had. */
  hasFailed: boolean;
  /** To be called when the picture doesn't load. */
  renew: () => void;
}

const signedUrls = createPageMemory<string>();

/** Shows a picture from there, before the service is asked for its address. */
export function rememberUrl(cacheKey: string, url: string): void {
  signedUrls.set(cacheKey, url);
}

/**
 * The address of a picture that the service keeps. Whatever else shows the same picture finds it by
 * the key. One that has expired is asked for once more.
 */
export function useSignedUrl(
  cacheKey: string,
  sign: SignUrl | undefined,
  knownUrl?: string,
): SignedUrl {
  const { realtime } = useAppServices();
  const [url, setUrl] = useState(() => knownUrl ?? signedUrls.get(cacheKey));
  const [isSecondTry, setIsSecondTry] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);

  useEffect(() => {
    if (url !== undefined || hasFailed || !sign) return undefined;
    let isWanted = true;
    sign().then(
      (signedUrl) => {
        signedUrls.set(cacheKey, signedUrl);
        if (isWanted) setUrl(signedUrl);
      },
      () => {
        if (isWanted) setHasFailed(true);
      },
    );
    return () => {
      isWanted = false;
    };
  }, [url, hasFailed, sign, cacheKey]);

  useEffect(() => {
    if (!hasFailed) return undefined;
    // Without a connection no picture can be had.
    return realtime.onStatusChange((status) => {
      if (status !== 'open') return;
      setIsSecondTry(false);
      setHasFailed(false);
    });
  }, [realtime, hasFailed]);

  function renew(): void {
    signedUrls.delete(cacheKey);
    setUrl(undefined);
    if (isSecondTry) setHasFailed(true);
    else setIsSecondTry(true);
  }

  return { url, hasFailed: url === undefined && (hasFailed || !sign), renew };
}
