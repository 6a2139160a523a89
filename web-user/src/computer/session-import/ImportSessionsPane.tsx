import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { useRegistryList } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, IconButton, PageTitle, SettingsRow, Status } from '#kit/ui/index.ts';
import { notifyImported } from './notifyImported.ts';
import { cshareResultText, importCshareFile } from './package/importCshareFile.ts';
import { PackageDialog } from './package/PackageDialog.tsx';
import { packageTexts as texts } from './package/packageTexts.ts';
import './sessionImport.css';
import { useImportQuota } from './useImportQuota.ts';
import { useLeaveSignal } from './useLeaveSignal.ts';

/** Brings sessions into the service that took place elsewhere: here from a file. */
export function ImportSessionsPane() {
  const t = useT();
  const { api, bus } = useAppServices();
  const quota = useImportQuota();
  const leaveSignal = useLeaveSignal();
  const [isChoosing, setIsChoosing] = useState(false);
  const [isRunning, setIsRunning] = useState(false);
  const [status, setStatus] = useState('');

  const { limit, isUsedUp, reload } = quota;
  useEffect(() => bus.handle('sessionImport.changed', reload), [bus, reload]);

  function refresh(): void {
    void reload();
    bus.call('sessionImport.refresh', {}).catch(() => {
      // Without sessions of this computer there is nothing more to read.
    });
  }

  async function importFile(file: File): Promise<void> {
    const signal = leaveSignal();
    setIsChoosing(false);
    setIsRunning(true);
    const outcome = await importCshareFile(file, {
      call: api.call,
      signal,
      dailyLimit: limit,
      onStage: (stage) => setStatus(t(texts[stage])),
    });
    if (signal.aborted) return;
    setIsRunning(false);
    setStatus(cshareResultText(file.name, outcome));
    // Answers here with the new quota, and shows the chat in the sidebar.
    await notifyImported(bus, outcome.sessionId ? [outcome.sessionId] : []);
  }

  const quotaText = isUsedUp && !isRunning && t(texts.usedUp, { n: limit });
  return (
    <>
      <PageTitle
        title={t(texts.title)}
        desc={t(texts.desc)}
        actions={
          <>
            <Button
              variant="plain"
              size="sm"
              disabled={isRunning || isUsedUp}
              aria-busy={isRunning}
              onClick={() => setIsChoosing(true)}
            >
              <Icon name="download" size={14} />
              {t(texts.fromFile)}
            </Button>
            <IconButton icon="refresh" label={t(texts.refresh)} onClick={refresh} />
          </>
        }
      />
      <OnlyFilesNote />
      <Status className="im-n">{[status, quotaText].filter(Boolean).join(' ')}</Status>
      {isChoosing && (
        <PackageDialog
          onClose={() => setIsChoosing(false)}
          onImport={(file) => void importFile(file)}
        />
      )}
    </>
  );
}

/** Says why no sessions of this computer are listed below. */
function OnlyFilesNote() {
  const t = useT();
  const caps = useCaps();
  const { platform, registries } = useAppServices();
  const isListed = useRegistryList(registries.settingsSections).some(
    ({ paneId, when }) => paneId === 'imports' && (when?.(caps) ?? true),
  );
  if (platform.localImport && isListed) return null;
  return (
    <div className="sgroup">
      <SettingsRow
        icon={<Icon name="computer" />}
        title={t(caps.isClient ? texts.soon : texts.onlyInApp)}
        sub={t(texts.fromFileNow)}
      />
    </div>
  );
}
