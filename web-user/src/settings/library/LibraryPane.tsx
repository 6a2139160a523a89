import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, Icon, PageTitle, SegmentedControl } from '#kit/ui/index.ts';
import { libraryErrorText } from './helperFailure.ts';
import './library.css';
import { LibraryContext } from './LibraryContext.tsx';
import { LibraryDialogs, type LibraryView, type Opened } from './LibraryDialogs.tsx';
import { LibraryList } from './LibraryList.tsx';
import { rowsOfTab } from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import { LibraryToolbar } from './LibraryToolbar.tsx';
import { McpServerForm } from './mcp/McpServerForm.tsx';
import { useLibrary } from './useLibrary.ts';

export interface LibraryPaneProps {
  /** The machine to begin with. */
  device?: string;
}

/** The plugins, skills and MCP servers that agents can load, in the cloud and on each machine. */
export function LibraryPane({ device }: LibraryPaneProps) {
  const t = useT();
  const { me } = useSettingsEnv();
  const workspaceName = me.workspace.name || t(texts.personalWorkspace);

  const [view, setView] = useState<LibraryView>({ location: device || 'cloud', tab: 'plugin' });
  const { location, tab, query, notice } = view;
  const show = (change: Partial<LibraryView>) => setView((now) => ({ ...now, ...change }));
  /** The search stays open there, without its words. */
  const goTo = (place: string) =>
    setView((now) => ({
      tab: now.tab,
      location: place,
      query: now.query === undefined ? undefined : '',
    }));
  const [opened, setOpened] = useState<Opened>();
  const searchField = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);

  const library = useLibrary(location, (saved) => show({ notice: saved }));
  const { plugins, machines, machine, isCloud, rows, loadError, retry } = library;

  if (opened?.kind === 'form') {
    const leave = () => {
      flushSync(() => setOpened(undefined));
      list.current?.focus({ preventScroll: true });
    };
    return (
      <McpServerForm
        plugin={opened.plugin}
        onExit={leave}
        onDone={(message) => {
          leave();
          show({ tab: 'mcp', notice: message });
          void plugins.reload();
        }}
      />
    );
  }

  const openSync = () => setOpened({ kind: 'sync', machineId: machine?.machine_id });
  return (
    <div className="lb">
      <PageTitle
        title={t(texts.plugins)}
        desc={
          <span className="lb-workspace">
            <Icon name="grid" size={14} />
            {workspaceName}
          </span>
        }
      />
      <ErrorBanner error={loadError} format={libraryErrorText} onRetry={retry} />
      <LibraryToolbar
        location={isCloud ? 'cloud' : location}
        machines={machines.data}
        onLocation={goTo}
        query={query}
        onQuery={(words) => show({ query: words })}
        searchField={searchField}
        onAdd={() => setOpened({ kind: 'add' })}
        onSync={openSync}
      />
      <SegmentedControl
        semantics="tabs"
        className="lb-tabs"
        label={t(commonWords.type)}
        value={tab}
        options={[
          { value: 'all' as const, text: commonWords.all },
          { value: 'plugin' as const, text: texts.plugins },
          { value: 'skill' as const, text: texts.skills },
          { value: 'mcp' as const, text: texts.mcp },
        ].map(({ value, text }) => ({
          value,
          label: (
            <>
              {t(text)} <small>{rows && rowsOfTab(rows, value).length}</small>
            </>
          ),
        }))}
        onChange={(kind) => show({ tab: kind })}
      />
      <LibraryContext
        library={library}
        notice={notice}
        onDismiss={() => show({ notice: undefined })}
      />
      <LibraryList
        ref={list}
        library={library}
        tab={tab}
        query={query ?? ''}
        onClearSearch={() => {
          show({ query: '' });
          searchField.current?.focus();
        }}
        onManage={(row) => setOpened({ kind: 'detail', row })}
        onSync={openSync}
      />
      <LibraryDialogs
        opened={opened}
        onOpen={setOpened}
        library={library}
        tab={tab}
        show={show}
        goTo={goTo}
        workspaceName={workspaceName}
        list={list}
      />
    </div>
  );
}
