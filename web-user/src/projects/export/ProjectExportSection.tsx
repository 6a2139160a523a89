/*
 * Draws the settings row that offers a project's archive, and opens the export dialog from it. The
 * export's state comes from the hook and goes to the dialog as props, along with the actions for
 * its buttons.
 */
import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, SettingsRow, SettingsSection } from '#kit/ui/index.ts';
import { ExportDialog } from './ExportDialog.tsx';
import { projectExportTexts as texts } from './exportTexts.ts';
import { useProjectExport } from './useProjectExport.ts';

export interface ProjectExportSectionProps {
  projectId: string;
  projectName: string;
  /** Its files are on a computer, where the service can't pack them. */
  local?: boolean;
}

/** Lets the user take a project's files along. Packing goes on while the dialog is closed. */
export function ProjectExportSection(props: ProjectExportSectionProps) {
  const { projectId, projectName, local = false } = props;
  const t = useT();
  // Called here and not in the dialog, because closing the dialog unmounts it, and polling would
  // stop with it.
  const { stage, record, error, isBusy, start, renewLink, clearError } =
    useProjectExport(projectId);
  // Not the only condition for the dialog: a local project doesn't show it even when this is true.
  const [isOpen, setIsOpen] = useState(false);

  return (
    <>
      <SettingsSection title={t(texts.title)} />
      <div className="sgroup">
        <SettingsRow title={t(texts.download)} sub={t(local ? texts.localSub : texts.downloadSub)}>
          <Button
            variant="plain"
            disabled={local}
            onClick={() => {
              // Drops the message of an earlier failed call. The stage and the record stay, so an
              // archive that failed still shows as failed.
              clearError();
              setIsOpen(true);
            }}
          >
            {t(texts.exportEllipsis)}
          </Button>
        </SettingsRow>
      </div>
      {isOpen && !local && (
        <ExportDialog
          name={projectName}
          stage={stage}
          exp={record}
          busy={isBusy}
          error={error}
          onClose={() => setIsOpen(false)}
          onStart={start}
          onRelink={renewLink}
        />
      )}
    </>
  );
}
