import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { useSignedUrl, type SignUrl } from '../signedUrls.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';

export interface MediaImageProps {
  /** Finds the address again when the picture comes back into the page. */
  cacheKey: string;
  /** Without it the picture can't be had. */
  sign: SignUrl | undefined;
  alt: string;
}

/** A picture that the service keeps. */
export function MediaImage({ cacheKey, sign, alt }: MediaImageProps) {
  const t = useT();
  const { url, hasFailed, renew } = useSignedUrl(cacheKey, sign);
  return (
    <div className="cx-mp">
      {url !== undefined && <img src={url} alt={alt} onError={renew} />}
      {url === undefined &&
        (hasFailed ? (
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
