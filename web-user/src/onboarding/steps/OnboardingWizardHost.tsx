import { useMemo, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { SettingsBridge, SettingsHostProvider } from '#app/settings-bridge/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { PlusSheet } from '#account/plus/checkout/index.ts';
import { localImportIO, localTexts } from '#computer/session-import/local/index.ts';
import { setLanguage, translate } from '#kit/text/language.ts';
import { useDismiss } from '#kit/ui/index.ts';
import { ByokSheet } from '#models/model-sources/index.ts';
import { LanguagePicker } from '#settings/account-menu/index.ts';
import { importSessionsBatch } from './import/importSessionsBatch.ts';
import type { ImportPendingStore } from './import/pendingImports.ts';
import type { FinishOptions, LangPickerProps, OnboardingHost } from './onboardingHost.ts';
import type { OnboardingPlan } from './onboardingPlan.ts';
import { OnboardingWizard } from './OnboardingWizard.tsx';
import { SubscriptionSetup } from './SubscriptionSetup.tsx';

export interface OnboardingWizardHostProps {
  plan: OnboardingPlan;
  pending: ImportPendingStore;
  finish: (options: FinishOptions) => void;
}

/** The first steps, with all that they use of the app. */
export function OnboardingWizardHost({ plan, pending, finish }: OnboardingWizardHostProps) {
  const app = useAppServices();
  const { user, workspace } = useWorkspace();
  const { goTo } = app.navigation;
  const settings = useMemo(
    () => ({ me: { user, workspace }, loginMethod: () => '', go: (path: string) => goTo(path) }),
    [user, workspace, goTo],
  );

  const { cfg, byId, ...shown } = plan;
  const host: OnboardingHost = {
    ...shown,
    renderModelSetup(kind, done, cancel) {
      function finishSetup(): void {
        // The pickers offer the new source at once.
        app.account.invalidate();
        done();
      }
      return kind === 'sub' ? (
        <SubscriptionSetup cfg={cfg} done={finishSetup} cancel={cancel} />
      ) : (
        <ByokSheet onClose={cancel} onSaved={finishSetup} />
      );
    },
    async importSessions(ids, onProgress, signal) {
      const { localImport } = app.platform;
      const io = localImport && localImportIO(localImport);
      if (!io) return { ok: [], failed: ids.length, text: translate(localTexts.cantImport) };
      return importSessionsBatch(app, ids, { io, byId, onProgress, signal, pending });
    },
    skipImport: pending.clear,
    renderPlus: (onClose, onActivated) => <PlusSheet onClose={onClose} onActivated={onActivated} />,
    LangPicker: WizardLanguagePicker,
    finish,
  };
  return (
    <SettingsHostProvider value={settings}>
      <SettingsBridge>
        <OnboardingWizard host={host} />
      </SettingsBridge>
    </SettingsHostProvider>
  );
}

function WizardLanguagePicker({ anchor, onClose }: LangPickerProps) {
  const box = useRef<HTMLDivElement>(null);
  // The picker sees to Escape itself.
  useDismiss(true, onClose, [anchor, box], { escape: false });

  function pick(code: string): void {
    setLanguage(code);
    onClose();
  }
  return <LanguagePicker right anchor={anchor} boxRef={box} onPick={pick} onClose={onClose} />;
}
