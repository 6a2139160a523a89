import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, IconButton, Status } from '#kit/ui/index.ts';
import { InventorySyncLink } from './InventorySyncLink.tsx';
import { libraryTexts as texts } from './libraryTexts.ts';
import type { Library } from './useLibrary.ts';

export interface LibraryContextProps {
  library: Library;
  /** What the user has just done. */
  notice: string | undefined;
  onDismiss: () => void;
}

/** The line above the list: which place it shows, or what has just changed there. */
export function LibraryContext({ library, notice, onDismiss }: LibraryContextProps) {
  const t = useT();
  const { machine, inventory, isCloud, isOnline } = library;
  return (
    <div className="lb-context">
      {/* In the same line, so that the list keeps its place below the pointer. */}
      <Status as="span" className="lb-notice">
        {notice && (
          <>
            <Icon name="info" size={14} />
            {notice}
            <IconButton icon="close" size="sm" label={t(texts.dismiss)} onClick={onDismiss} />
          </>
        )}
      </Status>
      {!notice && <span>{t(isCloud ? texts.cloudContext : texts.deviceContext)}</span>}
      {machine && inventory.data && (
        <InventorySyncLink
          key={machine.machine_id}
          machine={machine}
          syncOn={inventory.data.syncOn}
          onChanged={inventory.reload}
        />
      )}
      {machine && (
        <span className={classNames('lb-status', isOnline && 'is-online')}>
          {t(isOnline ? texts.online : texts.offline)}
        </span>
      )}
    </div>
  );
}
