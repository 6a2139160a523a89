import type { PluginKind } from '@qd/contracts/plugin.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  classNames,
  Dialog,
  DialogActions,
  errorMessage,
  Icon,
  SegmentedControl,
  Status,
  useFileDrop,
  useWideLayout,
} from '#kit/ui/index.ts';
import { ItemLine } from '../ItemLine.tsx';
import { libraryTexts } from '../libraryTexts.ts';
import { serverPlace } from '../serverPlace.ts';
import { addTexts as texts } from './addTexts.ts';
import { listServers } from './listServers.ts';
import './mcp.css';
import { MCP_IMPORT_MAX_FILES, readMcpImportFiles, type ImportedMcpServer } from './mcpImport.ts';
import { McpImportError } from './mcpRules.ts';

/** What each kind is read from. */
const FILES: Record<PluginKind, { accept: string; format: TextPair }> = {
  plugin: { accept: '.zip,.json', format: texts.pluginFormat },
  skill: { accept: '.zip,.md', format: texts.skillFormat },
  mcp: { accept: '.json', format: texts.mcpFormat },
};

export interface AddToLibraryDialogProps {
  initialKind: PluginKind;
  /** The library shows what the workspace shares, not a device. */
  cloud: boolean;
  /** The workspace's or the device's name. */
  destination: string;
  deviceOnline: boolean;
  onClose: () => void;
  /** The user would rather write the configuration of a server. */
  onManual: () => void;
  onImported: (count: number, kind: PluginKind) => void;
}

/** Takes MCP servers from files into the workspace's library, switched off. */
export function AddToLibraryDialog(props: AddToLibraryDialogProps) {
  const { initialKind, cloud, destination, deviceOnline, onClose, onManual, onImported } = props;
  const t = useT();
  const isWide = useWideLayout();
  const [kind, setKind] = useState(initialKind);
  const { servers, work, error, read, save, reset } = useServerImport();
  const picker = useRef<HTMLInputElement>(null);
  const dropZone = useRef<HTMLButtonElement>(null);
  const blocked = blockedText({ kind, cloud, deviceOnline });
  const isSaving = work === 'saving';
  const isClosed = blocked !== undefined || isSaving;
  const { over } = useFileDrop(dropZone, {
    disabled: isClosed,
    onFiles: (files) => void read(files),
  });
  const close = () => {
    if (!isSaving) onClose();
  };

  async function importServers(): Promise<void> {
    const count = await save();
    if (count !== undefined) onImported(count, kind);
  }

  return (
    <Dialog
      title={t(texts.title)}
      width={520}
      height={440}
      closable
      initialFocus={dropZone}
      onClose={close}
      footer={
        <>
          {cloud && kind === 'mcp' && (
            <Button variant="ghost" disabled={isSaving} onClick={onManual}>
              {t(texts.manual)}
            </Button>
          )}
          <DialogActions isBusy={isSaving} onCancel={close}>
            <Button
              variant="primary"
              busy={isSaving}
              disabled={blocked !== undefined || servers.length === 0}
              onClick={() => void importServers()}
            >
              {servers.length > 0 ? t(texts.importItems, { n: servers.length }) : t(texts.import)}
            </Button>
          </DialogActions>
        </>
      }
    >
      <SegmentedControl
        className="ad-kinds"
        label={t(texts.itemType)}
        value={kind}
        disabled={isSaving}
        options={[
          { value: 'plugin', label: t(libraryTexts.plugins) },
          { value: 'skill', label: t(libraryTexts.skills) },
          { value: 'mcp', label: t(libraryTexts.mcp) },
        ]}
        onChange={(chosen) => {
          reset();
          setKind(chosen);
        }}
      />
      <p className="lb-target">
        <Icon name={cloud ? 'cloud' : 'computer'} />
        <span>
          {t(texts.addTo)} <b>{destination}</b> ·{' '}
          {t(cloud ? libraryTexts.cloudShared : libraryTexts.deviceOnly)}
        </span>
      </p>
      <input
        ref={picker}
        type="file"
        hidden
        multiple
        accept={FILES[kind].accept}
        onChange={({ target }) => {
          // One more than the limit, so that it is still told.
          const files = [...(target.files ?? [])].slice(0, MCP_IMPORT_MAX_FILES + 1);
          // The same file can be chosen again after it was mended.
          target.value = '';
          void read(files);
        }}
      />
      <button
        ref={dropZone}
        type="button"
        className={classNames('ad-drop', over && 'is-over')}
        disabled={isClosed}
        onClick={() => picker.current?.click()}
      >
        <span>
          <Icon name="file" />
          {t(isWide ? texts.chooseFiles : texts.chooseOnly)}
        </span>
        <small>{t(FILES[kind].format)}</small>
      </button>
      <Status as="div" className="ad-feedback">
        {blocked ? (
          <p>{t(blocked)}</p>
        ) : (
          <>
            {work === 'reading' && <p>{t(texts.reading)}</p>}
            {error !== undefined && (
              <Banner tone="danger">
                {error instanceof McpImportError && error.fileName && (
                  <b className="ad-file">{error.fileName}</b>
                )}
                {servers.length > 0
                  ? t(texts.importFailed, { why: errorMessage(error) })
                  : errorMessage(error)}
              </Banner>
            )}
            {servers.length > 0 && (
              <>
                <ul className="ad-preview">
                  {servers.map(({ name, mcp }) => (
                    <ItemLine key={name} icon="plug" name={name}>
                      {t(libraryTexts.mcp)} · {serverPlace(mcp)}
                    </ItemLine>
                  ))}
                </ul>
                <p>{t(texts.startDisabled)}</p>
              </>
            )}
          </>
        )}
      </Status>
    </Dialog>
  );
}

type Target = Pick<AddToLibraryDialogProps, 'cloud' | 'deviceOnline'> & { kind: PluginKind };

/** Why nothing can be added now. */
function blockedText({ kind, cloud, deviceOnline }: Target): TextPair | undefined {
  if (!cloud) return deviceOnline ? texts.deviceSoon : texts.deviceOffline;
  return kind === 'mcp' ? undefined : texts.kindSoon;
}

/** Reads files into a list that waits for the user, and saves it one server after the other. */
function useServerImport() {
  const { call } = useSettingsEnv();
  const [servers, setServers] = useState<readonly ImportedMcpServer[]>([]);
  const [work, setWork] = useState<'reading' | 'saving'>();
  const [error, setError] = useState<unknown>();
  /** Only the latest files count. */
  const readCount = useRef(0);

  function reset(): number {
    readCount.current += 1;
    setServers([]);
    setError(undefined);
    setWork(undefined);
    return readCount.current;
  }

  async function read(files: readonly File[]): Promise<void> {
    if (files.length === 0) return;
    const ticket = reset();
    setWork('reading');
    const listNames = async () => (await listServers(call)).map(({ name }) => name);
    const found = await readMcpImportFiles(files, listNames).then(
      (list) => ({ list, failure: undefined }),
      (failure: unknown) => ({ list: [], failure }),
    );
    if (ticket !== readCount.current) return;
    setServers(found.list);
    setError(found.failure);
    setWork(undefined);
  }

  /** How many were saved, or undefined after a failure: then the list keeps what is left. */
  async function save(): Promise<number | undefined> {
    setWork('saving');
    setError(undefined);
    let count = 0;
    try {
      for (const { name, mcp } of servers) {
        await call('plugin.SavePlugin', { kind: 'mcp', name, mcp, enabled: false });
        count += 1;
      }
      return count;
    } catch (failure) {
      setServers(servers.slice(count));
      setError(failure);
      setWork(undefined);
      return undefined;
    }
  }

  return { servers, work, error, read, save, reset };
}
