import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import { useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, disabledClickProps, Icon, Spinner, Status, type IconName } from '#kit/ui/index.ts';
import '../sessionImport.css';
import { useImportQuota } from '../useImportQuota.ts';
import { GroupCheckbox } from './GroupCheckbox.tsx';
import { ListToolbar } from './ListToolbar.tsx';
import {
  emptyListKind,
  filterImportables,
  type EmptyListKind,
  type ImportFilter,
} from './localSessions.ts';
import { localTexts as texts } from './localTexts.ts';
import { SessionRows } from './SessionRows.tsx';
import { useLocalSessions } from './useLocalSessions.ts';
import { useSelectedImport } from './useSelectedImport.ts';

/** Lets the user import sessions that other tools have left on this computer. */
export function LocalSessionsSection() {
  const { localImport } = useAppServices().platform;
  return localImport ? <LocalSessions port={localImport} /> : null;
}

const NO_FILTER = { source: 'all', query: '', show: new Set<never>() } as const;
const NO_SESSIONS: readonly LocalSession[] = [];

function LocalSessions({ port }: { port: LocalImportPort }) {
  const t = useT();
  const { bus } = useAppServices();
  const footer = useRef<HTMLDivElement>(null);
  const quota = useImportQuota();
  const found = useLocalSessions(port);
  const { list, sessions = NO_SESSIONS, importedIds, markImported } = found;
  const [choice, setChoice] = useState<Omit<ImportFilter, 'hide'>>(NO_FILTER);

  const filter = useMemo(() => ({ ...choice, hide: importedIds }), [choice, importedIds]);
  const listed = useMemo(() => filterImportables(sessions, filter), [sessions, filter]);
  const chosen = useSelectedImport({ port, listed, quota, markImported });
  const { selection, clearSelection, chosenCount, canImport, isBusy } = chosen;

  const { reload: rescan } = found;
  const { reload: reloadQuota } = quota;
  useEffect(
    () =>
      bus.handle('sessionImport.refresh', async () => {
        await Promise.all([reloadQuota(), rescan()]);
      }),
    [bus, reloadQuota, rescan],
  );

  function changeFilter(change: Partial<typeof choice>): void {
    setChoice({ ...choice, ...change });
    clearSelection();
  }

  return (
    <section>
      <ListToolbar
        sessions={sessions}
        internalCount={list?.internalCount}
        filter={filter}
        onChange={changeFilter}
      />
      <div className="im" aria-busy={!list && found.loading}>
        <div className="im-a">
          <label>
            <GroupCheckbox {...selection} label={t(texts.selectAll)} sessions={listed} />
            {t(texts.selectAll)}
          </label>
          <span>{t(texts.showing, { n: listed.length })}</span>
        </div>
        {list && listed.length > 0 && (
          <SessionRows
            {...selection}
            jobs={chosen.jobs}
            footer={footer}
            sessions={listed}
            maxBytes={list.maxBytes}
          />
        )}
        {list && listed.length === 0 && (
          <NothingListed
            kind={emptyListKind(sessions, filter)}
            onClear={() => changeFilter({ source: 'all', query: '' })}
          />
        )}
        {!list && <Scanning {...found} />}
        <div ref={footer} className="im-f">
          <span>
            {chosenCount > 0 ? t(texts.selected, { n: chosenCount }) : t(texts.selectSome)}
          </span>
          <span className="sp" />
          <Button
            variant="ghost"
            disabled={isBusy}
            {...disabledClickProps(chosenCount === 0, clearSelection)}
          >
            {t(texts.clearSelection)}
          </Button>
          <Button
            variant="primary"
            aria-busy={isBusy}
            disabled={isBusy}
            data-tip={canImport ? undefined : t(texts.cantImport)}
            {...disabledClickProps(
              !canImport || chosenCount === 0 || quota.isUsedUp,
              () => void chosen.importSelected(),
            )}
          >
            {t(isBusy ? texts.importing : texts.import)}
          </Button>
        </div>
      </div>
      <Status className="im-n">{chosen.notice}</Status>
    </section>
  );
}

function Scanning({ error, loading, reload }: ReturnType<typeof useLocalSessions>) {
  const t = useT();
  if (error === undefined || loading) {
    return (
      <Status as="div" className="im-e">
        <Spinner />
        <span>{t(texts.scanning)}</span>
      </Status>
    );
  }
  return (
    <Empty
      icon="warnline"
      title={t(texts.scanFailed)}
      hint={messageOf(error) || t(texts.unknownError)}
      role="alert"
    >
      <Button variant="plain" size="sm" onClick={() => void reload()}>
        {t(commonWords.retry)}
      </Button>
    </Empty>
  );
}

const EMPTY_LISTS = {
  none: { icon: 'computer', title: texts.none, hint: texts.noneHint },
  noMatch: { icon: 'search', title: texts.noMatch, hint: texts.noMatchHint },
  allImported: { icon: 'check', title: texts.allImported, hint: texts.noLongerListed },
  allHidden: { icon: 'eyeoff', title: texts.allHidden, hint: texts.allHiddenHint },
} as const satisfies Record<EmptyListKind, object>;

function NothingListed({ kind, onClear }: { kind: EmptyListKind; onClear: () => void }) {
  const t = useT();
  const { icon, title, hint } = EMPTY_LISTS[kind];
  return (
    <Empty icon={icon} title={t(title)} hint={t(hint)}>
      {kind === 'noMatch' && (
        <Button variant="plain" size="sm" onClick={onClear}>
          {t(texts.clearFilters)}
        </Button>
      )}
    </Empty>
  );
}

interface EmptyProps {
  icon: IconName;
  title: string;
  hint: string;
  role?: 'alert';
  children?: ReactNode;
}

function Empty({ icon, title, hint, role, children }: EmptyProps) {
  return (
    <div className="im-e" role={role}>
      <Icon name={icon} size={22} />
      <b>{title}</b>
      <span>{hint}</span>
      {children}
    </div>
  );
}
