/*
 * Shows a switch for a preference that the desktop system port stores, and nothing at all where
 * the platform has no such port. The value is loaded from the port, changed through useSavedChoice
 * and loaded again after each successful save.
 */
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePlatformTerms } from '#app/platformHooks.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import type { SystemPort } from '@qd/core/platform/ports.ts';
import { useT } from '#kit/text/useT.ts';
import { SettingsRow, Switch } from '#kit/ui/index.ts';
import { generalTexts as texts } from './generalTexts.ts';
import { RowError } from './RowError.tsx';
import { useSavedChoice } from './useSavedChoice.ts';

/** Whether the desktop app stays reachable after its window was closed, where the system lets it. */
export function KeepInTrayRow() {
  const { system } = useAppServices().platform;
  return system && <TrayRow system={system} />;
}

/**
 * Kept apart from the check for a port, so that the hooks here have one to work with. A failed
 * load still draws the row, with a retry and, as long as there is no data, a disabled switch.
 */
function TrayRow({ system }: { system: SystemPort }) {
  const t = useT();
  const { trayArea } = usePlatformTerms();
  const loaded = useAsyncData(() => system.getPrefs(), [system]);
  const { value, choose, error } = useSavedChoice(
    loaded.data?.keepInMenuBar ?? false,
    async (keepInMenuBar) => {
      // The order matters: reloading before the write has ended could bring back the old value. If
      // the write rejects, the reload is skipped.
      await system.setPrefs({ keepInMenuBar });
      await loaded.reload();
    },
  );
  // Nothing until then, rather than a row that goes again.
  if (!loaded.error && !loaded.data?.hasTrayArea) return null;

  const title = t(trayArea === 'notificationArea' ? texts.notificationArea : texts.menuBar);
  return (
    <>
      <SettingsRow title={title} sub={t(texts.traySub)}>
        <Switch
          label={title}
          checked={value}
          disabled={!loaded.data}
          onChange={(isOn) => void choose(isOn)}
        />
      </SettingsRow>
      <RowError error={loaded.error} text={texts.loadFailed} onRetry={loaded.reload} />
      <RowError error={error} text={texts.saveFailed} />
    </>
  );
}
