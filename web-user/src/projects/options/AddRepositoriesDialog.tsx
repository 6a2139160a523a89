import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions } from '#kit/ui/index.ts';
import { RepoPicker } from '../github/index.ts';
import { projectSourcesTexts as texts } from './sourcesTexts.ts';

export interface AddRepositoriesDialogProps {
  projectId: string;
  grant: ConnectorGrant;
  /** The repositories that the project has already, by full name. */
  taken: readonly string[];
  onClose: () => void;
  /** Some have been added. */
  onDone: (names: readonly string[]) => void;
}

/** Adds repositories to a project. Those that fail stay chosen, for another try. */
export function AddRepositoriesDialog(props: AddRepositoriesDialogProps) {
  const { projectId, grant, taken, onClose, onDone } = props;
  const t = useT();
  const { call } = useAppServices().api;
  const [selected, setSelected] = useState<readonly string[]>([]);
  const [isBusy, setBusy] = useState(false);
  const [failures, setFailures] = useState<readonly string[]>([]);

  async function add(): Promise<void> {
    setBusy(true);
    setFailures([]);
    const added: string[] = [];
    const failed: string[] = [];
    for (const repo_full_name of selected) {
      try {
        // One after the other, so that they stand in the project in this order.
        await call('project.AttachSource', {
          project_id: projectId,
          source: { kind: 'github', repo_full_name, connector_ref: grant.connector_ref },
        });
        added.push(repo_full_name);
      } catch (error) {
        failed.push(`${repo_full_name}：${uiErrorText(error)}`);
      }
    }
    setBusy(false);
    setFailures(failed);
    setSelected(selected.filter((name) => !added.includes(name)));
    if (added.length > 0) onDone(added);
    if (failed.length === 0) onClose();
  }

  function toggle(name: string): void {
    const others = selected.filter((one) => one !== name);
    setSelected(others.length < selected.length ? others : [...selected, name]);
  }

  const count = selected.length;
  return (
    <Dialog
      title={t(texts.addRepo)}
      width={560}
      onClose={() => {
        if (!isBusy) onClose();
      }}
      footer={
        <DialogActions isBusy={isBusy} onCancel={onClose}>
          <Button variant="primary" busy={isBusy} disabled={count === 0} onClick={add}>
            {count > 1 ? t(texts.addN, { n: count }) : t(commonWords.save)}
          </Button>
        </DialogActions>
      }
    >
      <div inert={isBusy}>
        <RepoPicker
          grant={grant}
          selected={selected}
          onToggle={toggle}
          taken={taken}
          maxHeight={320}
          autoFocus
        />
      </div>
      {failures.length > 0 && (
        <Banner tone="danger">{t(texts.addFailed, { error: failures.join('；') })}</Banner>
      )}
    </Dialog>
  );
}
