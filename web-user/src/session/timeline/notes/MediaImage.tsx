import { useEffect, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { createPageMemory } from '../pageMemory.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';

/** Asks the service for the address of a picture. It is good for a while only. */
export type SignImage = () => Promise<string>;

export interface MediaImageProps {
  /** Finds the address again when the picture comes back into the page. */
  cacheKey: string;
  /** Without it the picture can't be had. */
  sign: SignImage | undefined;
  alt: string;
}

const signedUrls = createPageMemory<string>();

/** A picture that the service keeps. An address that has expired is asked for once more. */
export function MediaImage({ cacheKey, sign, alt }: MediaImageProps) {
  const t = useT();
  const [url, setUrl] = useState(() => signedUrls.get(cacheKey));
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

  function forget(): void {
    signedUrls.delete(cacheKey);
    setUrl(undefined);
    if (isSecondTry) setHasFailed(true);
    else setIsSecondTry(true);
  }

  return (
    <div className="cx-mp">
      {url !== undefined && <img src={url} alt={alt} onError={forget} />}
      {url === undefined &&
        (hasFailed || !sign ? (
          <span className="cx-mp-na">
            <Icon name="warnline" size={13} />
            {t(texts.mediaFailed)}
          </span>
        ) : (
          <Icon name="spin" />
        ))}
    </div>
  );
}
