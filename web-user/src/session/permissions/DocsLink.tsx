import { docsUrl } from '#app/pageLinks.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { useApiHost } from '#app/platformHooks.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';

/** Leads to the product's documentation. */
export function DocsLink() {
  const t = useT();
  return <ExternalLink href={docsUrl(useApiHost())}>{t(commonWords.learnMore)}</ExternalLink>;
}
