import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import type { KeyEnv } from './shortcutLabels.ts';
import { ShortcutList } from './ShortcutList.tsx';
import { ShortcutOverlay } from './ShortcutOverlay.tsx';
import { shortcutTexts } from './shortcutTexts.ts';

export interface HelpOverlayProps extends KeyEnv {
  onClose: () => void;
  /** Opens the same list in the settings, where there are any. */
  onOpenSettings: (() => void) | undefined;
}

export function HelpOverlay({ os, web, onClose, onOpenSettings }: HelpOverlayProps) {
  const t = useT();
  return (
    <ShortcutOverlay label={t(shortcutTexts.title)} className="kb-help" onClose={onClose}>
      <header className="kb-hd">
        <h2>{t(shortcutTexts.title)}</h2>
        {/* It has the focus from the start, and a tooltip would cover the first row. */}
        <IconButton
          label={t(commonWords.close)}
          icon="close"
          tip={false}
          data-autofocus
          onClick={onClose}
        />
      </header>
      {/* The arrow keys scroll what has the focus. */}
      <div className="kb-bd" role="region" aria-label={t(shortcutTexts.title)} tabIndex={0}>
        <ShortcutList os={os} web={web} />
      </div>
      {onOpenSettings && (
        <footer className="kb-ft">
          <button type="button" className="kb-link" onClick={onOpenSettings}>
            {t(shortcutTexts.viewInSettings)}
          </button>
        </footer>
      )}
    </ShortcutOverlay>
  );
}
