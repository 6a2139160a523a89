import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import { useCallback, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useRegisteredDevice } from '#app/platformHooks.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  disabledClickProps,
  Icon,
  Spinner,
  useToast,
  type IconName,
} from '#kit/ui/index.ts';
import { notifyImported } from '../notifyImported.ts';
import '../sessionImport.css';
import { useImportQuota } from '../useImportQuota.ts';
import { useLeaveSignal } from '../useLeaveSignal.ts';
import { GroupCheckbox } from './GroupCheckbox.tsx';
import { batchNotice, importBatch, type BatchResult } from './importBatch.ts';
import { localImportIO } from './importSession.ts';
import { ListToolbar } from './ListToolbar.tsx';
import type { ImportJob } from './LocalSessionRow.tsx';
import {
  emptyListKind,
  filterImportables,
  importTitle,
  isImportable,
  type EmptyListKind,
  type ImportFilter,
} from './localSessions.ts';
import { localTexts as texts } from './localTexts.ts';
import { matchLocalProjects } from './matchLocalProjects.ts';
import { SessionRows } from './SessionRows.tsx';
import { useLocalSessions } from './useLocalSessions.ts';

/** Lets the user import sessions that other tools have left on this computer. */
export function LocalSessionsSection() {
  const { localImport } = useAppServices().platform;
  return localImport ? <LocalSessions port={localImport} /> : null;
}

const NO_FILTER = { source: 'all', query: '', show: new Set<never>() } as const;
const NO_IDS: ReadonlySet<string> = new Set();
const NO_SESSIONS: readonly LocalSession[] = [];

function LocalSessions({ port }: { port: LocalImportPort }) {
  const t = useT();
  const toast = useToast();
  const { api, bus } = useAppServices();
  const deviceId = useRegisteredDevice();
  const leaveSignal = useLeaveSignal();
  const footer = useRef<HTMLDivElement>(null);
  const quota = useImportQuota();
  const found = useLocalSessions(port);
  const { list, sessions = NO_SESSIONS, importedIds, markImported } = found;
  const [choice, setChoice] = useState<Omit<ImportFilter, 'hide'>>(NO_FILTER);
  const [selected, setSelected] = useState(NO_IDS);
  const [jobs, setJobs] = useState<ReadonlyMap<string, ImportJob>>(new Map());
  const [isBusy, setIsBusy] = useState(false);
  const [notice, setNotice] = useState('');

  const filter = useMemo(() => ({ ...choice, hide: importedIds }), [choice, importedIds]);
  const listed = useMemo(() => filterImportables(sessions, filter), [sessions, filter]);
  // In the order of the scan: when the quota ends, the newest ones are in.
  const chosen = listed.filter((session) => isImportable(session) && selected.has(session.id));
  const io = localImportIO(port);

  const { reload: rescan } = found;
  const { reload: reloadQuota } = quota;
  useEffect(
    () =>
      bus.handle('sessionImport.refresh', async () => {
        await Promise.all([reloadQuota(), rescan()]);
      }),
    [bus, reloadQuota, rescan],
  );

  const select = useCallback((ids: readonly string[], isOn: boolean) => {
    setSelected((current) => {
      const next = new Set(current);
      for (const id of ids) {
        if (isOn) next.add(id);
        else next.delete(id);
      }
      return next;
    });
  }, []);

  function changeFilter(change: Partial<typeof choice>): void {
    setChoice({ ...choice, ...change });
    setSelected(NO_IDS);
  }

  function setJob(id: string, job: ImportJob | undefined): void {
    setJobs((current) => {
      const next = new Map(current);
      if (job) next.set(id, job);
      else next.delete(id);
      return next;
    });
  }

  async function importSelected(): Promise<void> {
    const attempted = chosen.slice(0, quota.left);
    if (!io || isBusy || attempted.length === 0) return;
    const signal = leaveSignal();
    setIsBusy(true);
    setNotice('');
    const result = await importBatch(attempted, {
      io,
      signal,
      call: api.call,
      dailyLimit: quota.limit,
      projects: await matchLocalProjects(
        attempted.map(({ cwd }) => cwd),
        {
          call: api.call,
          pathHashes: port.pathHashes,
          deviceId,
        },
      ),
      onStart: ({ id }) => setJob(id, 'running'),
      onEnd({ id }, outcome) {
        setJob(id, outcome.sessionId || outcome.ok ? undefined : outcome);
        if (outcome.sessionId) markImported([id]);
      },
    });
    if (!result) return;
    const skipped = chosen.slice(attempted.length).map(({ id }) => id);
    setSelected(new Set([...result.failedIds, ...skipped]));
    setIsBusy(false);
    setNotice(batchNotice(result, skipped.length));
    tellOf(result);
    void reloadQuota();
    void notifyImported(bus, [
      ...result.imported.map(({ chatId }) => chatId),
      ...result.earlierChatIds,
    ]);
  }

  function tellOf({ imported }: BatchResult): void {
    const [first] = imported;
    if (!first) return;
    if (imported.length > 1) {
      toast(t(texts.importedCount, { n: imported.length }));
      return;
    }
    const open = () =>
      bus.call('session.focus', { sessionId: first.chatId }).catch(() => {
        // It stands in the sidebar too.
      });
    toast(t(texts.importedOne, { title: importTitle(first.session) }), {
      action: { label: t(commonWords.open), onClick: () => void open() },
    });
  }

  const selection = { selected, disabled: isBusy, onSelect: select };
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
            jobs={jobs}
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
            {chosen.length > 0 ? t(texts.selected, { n: chosen.length }) : t(texts.selectSome)}
          </span>
          <span className="sp" />
          <Button
            variant="ghost"
            disabled={isBusy}
            {...disabledClickProps(chosen.length === 0, () => setSelected(NO_IDS))}
          >
            {t(texts.clearSelection)}
          </Button>
          <Button
            variant="primary"
            aria-busy={isBusy}
            disabled={isBusy}
            data-tip={io ? undefined : t(texts.cantImport)}
            {...disabledClickProps(
              !io || chosen.length === 0 || quota.isUsedUp,
              () => void importSelected(),
            )}
          >
            {t(isBusy ? texts.importing : texts.import)}
          </Button>
        </div>
      </div>
      <p className="im-n" role="status">
        {notice}
      </p>
    </section>
  );
}

function Scanning({ error, loading, reload }: ReturnType<typeof useLocalSessions>) {
  const t = useT();
  if (error === undefined || loading) {
    return (
      <div className="im-e" role="status">
        <Spinner />
        <span>{t(texts.scanning)}</span>
      </div>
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
