import { useMemo, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { CodeFrame, type MarkdownEnv } from '#kit/markdown/index.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { timelineBaseTexts } from '../timelineBaseTexts.ts';
import { useTimelineLinks, type TimelineLinksOptions } from './useTimelineLinks.tsx';

export interface TimelineMarkdownOptions
  extends
    TimelineLinksOptions,
    Pick<MarkdownEnv, 'isAppLink' | 'resolveImage' | 'openImage' | 'openPath' | 'canOpenPath'> {
  /** The project's repository, as owner/name. */
  repo?: string;
}

/** What the agent's words can do in this transcript, and the menu of their links. */
export function useTimelineMarkdown({
  isAppLink,
  resolveImage,
  openImage,
  openPath,
  canOpenPath,
  repo,
  ...linkOptions
}: TimelineMarkdownOptions): { markdown: MarkdownEnv; linkMenu: ReactNode } {
  const t = useT();
  const lang = useLang();
  const { highlighter } = useAppServices();
  const { openLink, linkMenu, menu } = useTimelineLinks(linkOptions);

  const markdown = useMemo(
    (): MarkdownEnv => ({
      openLink,
      isAppLink,
      linkMenu,
      resolveImage,
      openImage,
      openPath,
      canOpenPath,
      highlighter,
      linkRefs: { lang, repo },
      renderCode: (block) => <CodeFrame {...block} label={t(timelineBaseTexts.codeBlock)} />,
    }),
    [
      openLink,
      isAppLink,
      linkMenu,
      resolveImage,
      openImage,
      openPath,
      canOpenPath,
      highlighter,
      lang,
      repo,
      t,
    ],
  );
  return { markdown, linkMenu: menu };
}
