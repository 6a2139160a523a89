import type { Ref } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, LoadingRow } from '#kit/ui/index.ts';
import { NothingHere } from '../panes/NothingHere.tsx';
import { LibraryItemRow } from './LibraryItemRow.tsx';
import { rowsOfTab, searchRows, type LibraryRow, type LibraryTab } from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import type { Library } from './useLibrary.ts';
import { machineLabel } from './useLibraryData.ts';

export interface LibraryListProps {
  /** Takes the focus when what had it has gone. */
  ref: Ref<HTMLDivElement>;
  library: Library;
  tab: LibraryTab;
  query: string;
  onClearSearch: () => void;
  onManage: (row: LibraryRow) => void;
  onSync: () => void;
}

export function LibraryList(props: LibraryListProps) {
  const { ref, library, tab, query, onClearSearch, onManage, onSync } = props;
  const { rows, machine, isCloud, isWithinReach, loadError, toggle } = library;
  const t = useT();
  const shown = rows && searchRows(rowsOfTab(rows, tab), query);
  return (
    <div ref={ref} className="lb-panel" role="tabpanel" aria-label={t(texts.plugins)} tabIndex={-1}>
      {!shown && loadError === undefined && <LoadingRow card />}
      {shown && shown.length > 0 && (
        <div className="sgroup">
          {shown.map((row) => (
            <LibraryItemRow
              key={row.id}
              row={row}
              scope={machine ? machineLabel(machine, t) : t(texts.cloudTasks)}
              locked={!isCloud && !isWithinReach}
              onToggle={(enabled) => toggle(row, enabled)}
              onManage={() => onManage(row)}
            />
          ))}
        </div>
      )}
      {shown?.length === 0 &&
        (query.trim() ? (
          <NothingHere
            icon="search"
            action={<Button onClick={onClearSearch}>{t(texts.clearSearch)}</Button>}
          >
            {t(texts.noMatches)}
          </NothingHere>
        ) : (
          <NothingHere
            icon="plugin2"
            action={<Button onClick={onSync}>{t(texts.syncFromDevice)}</Button>}
          >
            {t(texts.nothing)}
          </NothingHere>
        ))}
    </div>
  );
}
