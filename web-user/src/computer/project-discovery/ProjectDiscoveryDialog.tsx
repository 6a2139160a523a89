import type { ProjectScan, ScannedProject } from '@qd/contracts/machine.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { markUnseen } from '#kit/text/unseen.ts';
import { useT } from '#kit/text/useT.ts';
import {
  AnyText,
  Badge,
  Button,
  Dialog,
  DialogActions,
  disabledClickProps,
  harnessDisplayName,
  Icon,
  Select,
  Spinner,
  Status,
  useToast,
} from '#kit/ui/index.ts';
import { listMachinesCached } from '../machines/index.ts';
import { discoveryTexts as texts } from './discoveryTexts.ts';
import './projectDiscovery.css';
import { discoveryErrorText, isScannableMachine } from './scanRules.ts';
import { useProjectScan } from './useProjectScan.ts';

const NO_PATHS: ReadonlySet<string> = new Set();

export interface ProjectDiscoveryDialogProps {
  onClose: () => void;
  pollMs?: number;
}

/** Finds projects on a computer of the user, and has that computer bring in the chosen ones. */
export function ProjectDiscoveryDialog({ onClose, pollMs = 3000 }: ProjectDiscoveryDialogProps) {
  const t = useT();
  const toast = useToast();
  const { isClient } = useCaps();
  const { call } = useAppServices().api;
  const { data, error } = useScannableMachines();
  const [chosenId, setChosenId] = useState('');
  const machines = data?.machines ?? [];
  const machine = machines.find(({ machine_id }) => machine_id === chosenId) ?? machines[0];
  const { view, rescan } = useProjectScan({
    workspaceId: data?.workspaceId,
    machineId: machine?.machine_id,
    pollMs,
  });
  const scan = view.state === 'ready' ? view.scan : undefined;
  // What this dialog has asked for since the last scan began. The answer may come after another one.
  const [importing, setImporting] = useState(NO_PATHS);
  const choice = useProjectChoice(scan, importing);
  const [isSending, setIsSending] = useState(false);

  async function importSelected({ scan_id }: ProjectScan, paths: string[]): Promise<void> {
    setIsSending(true);
    try {
      await call('machine.RequestProjectImport', { scan_id, paths });
      setImporting((others) => new Set([...others, ...paths]));
      toast(t(texts.importStarted, { n: paths.length }));
    } catch (failure) {
      toast(t(texts.importFailed, { err: discoveryErrorText(failure) }), { error: true });
    } finally {
      setIsSending(false);
    }
  }

  function status() {
    if (error !== undefined) return <Note>{t(texts.readFailed, { err: uiErrorText(error) })}</Note>;
    if (!data) return <Waiting>{t(texts.reading)}</Waiting>;
    if (!machine) return <Note>{t(texts.noComputer)}</Note>;
    if (view.state === 'scanning') return <Waiting>{t(texts.scanning)}</Waiting>;
    if (view.state === 'failed') return <Note>{view.text}</Note>;
    return view.scan.projects?.length ? null : <p className="pd-wait">{t(texts.none)}</p>;
  }

  const isScanning = machine !== undefined && view.state === 'scanning';
  const projects = scan?.projects ?? [];
  const agents = new Set(projects.flatMap(({ harnesses = [] }) => harnesses));
  return (
    <Dialog
      title={t(texts.title)}
      width={560}
      height={500}
      className="pd"
      onClose={onClose}
      footer={
        <>
          <Status as="small">{projects.length > 0 && t(texts.noDuplicates)}</Status>
          <DialogActions onCancel={onClose}>
            <Button
              disabled={!machine || isScanning}
              onClick={() => {
                setImporting(NO_PATHS);
                rescan();
              }}
            >
              {t(texts.scanAgain)}
            </Button>
            <Button
              variant="primary"
              busy={isSending}
              {...disabledClickProps(
                choice.paths.length === 0,
                () => scan && void importSelected(scan, choice.paths),
              )}
            >
              {t(texts.importSelected)}
            </Button>
          </DialogActions>
        </>
      }
    >
      {machine && (
        <div className="pd-h">
          <Icon name="computer" />
          {machines.length > 1 ? (
            <Select
              aria-label={t(texts.computer)}
              value={machine.machine_id}
              options={machines.map(({ machine_id, name }) => ({ value: machine_id, label: name }))}
              // What is being imported belongs to this one.
              disabled={isScanning || isSending}
              onChange={(id) => {
                setImporting(NO_PATHS);
                setChosenId(id);
              }}
            />
          ) : (
            <b className="cut">{machine.name}</b>
          )}
          <small className="cut">{[...agents].map(harnessDisplayName).join(' · ')}</small>
        </div>
      )}
      {!isClient && <Note>{t(texts.throughApp)}</Note>}
      {status()}
      {projects.length > 0 && (
        <ul className="pd-l" aria-label={t(texts.title)}>
          {projects.map((project) => (
            <ProjectRow
              key={project.path}
              project={project}
              isImporting={importing.has(project.path)}
              isSelected={choice.paths.includes(project.path)}
              onToggle={() => choice.toggle(project.path)}
            />
          ))}
        </ul>
      )}
    </Dialog>
  );
}

interface ProjectRowProps {
  project: ScannedProject;
  isImporting: boolean;
  isSelected: boolean;
  onToggle: () => void;
}

function ProjectRow({ project, isImporting, isSelected, onToggle }: ProjectRowProps) {
  const t = useT();
  const { name, path, imported_project_id: importedId } = project;
  const tag = importedId ? commonWords.imported : isImporting ? texts.importing : texts.ready;
  return (
    <li>
      <label>
        <input
          type="checkbox"
          aria-label={name}
          checked={isSelected}
          disabled={Boolean(importedId) || isImporting}
          onChange={onToggle}
        />
        <span>
          <b className="cut">
            <AnyText>{name}</AnyText>
          </b>
          <small className="cut" title={markUnseen(path)}>
            {markUnseen(path)}
          </small>
        </span>
        <Badge tone={importedId ? 'neutral' : isImporting ? 'info' : 'success'}>{t(tag)}</Badge>
      </label>
    </li>
  );
}

function Note({ children }: { children: string }) {
  return (
    <Status className="pd-n">
      <Icon name="info" size={14} />
      {children}
    </Status>
  );
}

function Waiting({ children }: { children: string }) {
  return (
    <Status className="pd-wait">
      <Spinner />
      {children}
    </Status>
  );
}

/** The computers that can be asked now, and the workspace that the projects go to. */
function useScannableMachines() {
  const { api } = useAppServices();
  return useAsyncData(async () => {
    const { workspace_id: workspaceId } = await api.call('workspace.Get', {});
    // Which can be reached changes by the minute.
    const machines = await listMachinesCached(api, workspaceId, 0);
    return { workspaceId, machines: machines.filter(isScannableMachine) };
  }, [api]);
}

/** What the user has chosen of a scan. Each new one begins with all that the workspace lacks. */
function useProjectChoice(scan: ProjectScan | undefined, importing: ReadonlySet<string>) {
  const [kept, setKept] = useState<{ scan: ProjectScan; selected: ReadonlySet<string> }>();
  const projects = scan?.projects ?? [];
  const selected = kept && kept.scan === scan ? kept.selected : new Set(pathsOf(projects));
  const isNew = ({ path, imported_project_id }: ScannedProject) =>
    !imported_project_id && !importing.has(path);
  return {
    /** Of the projects that are to be imported. */
    paths: pathsOf(projects.filter(isNew)).filter((path) => selected.has(path)),
    toggle(path: string) {
      const next = new Set(selected);
      if (!next.delete(path)) next.add(path);
      if (scan) setKept({ scan, selected: next });
    },
  };
}

function pathsOf(projects: readonly ScannedProject[]): string[] {
  return projects.map(({ path }) => path);
}
