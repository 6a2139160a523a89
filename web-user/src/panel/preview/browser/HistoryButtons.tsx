/*
 * Draws the history buttons of the tab in view and passes each click to the preview store, keeping
 * no state of its own. The place hi within hist decides what is disabled: with three entries, 0
 * blocks back and 2 blocks forward, while a single entry blocks both. Reload needs a page, so it
 * waits for cur.
 */
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import { previewStore, previewTexts, type PreviewTabs } from '../model/index.ts';

export interface HistoryButtonsProps {
  sessionId: string;
  pv: PreviewTabs;
}

/** Back, forward and reload. Their tips stand above them, where no view of the host covers them. */
export function HistoryButtons({ sessionId, pv: { cur, hist, hi } }: HistoryButtonsProps) {
  const t = useT();
  return (
    <>
      <IconButton
        icon="arrow-left"
        tip="up"
        label={t(previewTexts.back)}
        disabled={hi <= 0}
        onClick={() => previewStore.step(sessionId, -1)}
      />
      <IconButton
        icon="arrow-right"
        tip="up"
        label={t(previewTexts.forward)}
        disabled={hi >= hist.length - 1}
        onClick={() => previewStore.step(sessionId, 1)}
      />
      <IconButton
        icon="refresh"
        tip="up"
        label={t(commonWords.refresh)}
        disabled={cur === null}
        onClick={() => previewStore.reload(sessionId)}
      />
    </>
  );
}
