import { useEffect, useState, type ComponentType } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { loadCode } from '#app/late-parts/index.ts';
import { isOnboardingDone, markOnboardingDone } from '#app/onboardingMark.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { LoadingIndicator, useDelayedFlag, useLatest } from '#kit/ui/index.ts';
import { forcedStep } from './forcedStep.ts';
import './onboarding.css';
import type { OnboardingWizardHostProps } from './OnboardingWizardHost.tsx';

export interface OnboardingGateProps {
  /** Told whether something stands over the interface. */
  onCover: (isCovering: boolean) => void;
  /** The user goes on into the interface. */
  onWelcome: () => void;
}

/**
 * Whether the user meets the first steps. Whoever has been through them sees and loads nothing.
 *
 *   off → loading → open → off
 *            └──────────────↑ nothing to show
 */
type GateState =
  | { kind: 'off' | 'loading' }
  | ({ kind: 'open'; Wizard: ComponentType<OnboardingWizardHostProps> } & Pick<
      OnboardingWizardHostProps,
      'plan' | 'pending'
    >);

/** Nobody looks at an empty window for longer without a word. */
const QUIET_MS = 600;

export function OnboardingGate({ onCover, onWelcome }: OnboardingGateProps) {
  const t = useT();
  const app = useAppServices();
  const { user, workspace, plan: subscription } = useWorkspace();
  const { storage } = app.platform;
  const { user_id: userId } = user;
  const { workspace_id: workspaceId } = workspace;
  const [gate, setGate] = useState<GateState>({ kind: 'off' });
  const isSlow = useDelayedFlag(gate.kind === 'loading', QUIET_MS);

  useEffect(() => {
    let isCurrent = true;
    const show = (next: GateState) => {
      if (isCurrent) setGate(next);
    };

    async function decide(): Promise<void> {
      const forced = forcedStep({
        release: !import.meta.env.VITE_UNRELEASED,
        search: window.location.search,
      });
      if (!forced && (await isOnboardingDone(storage, userId))) {
        show({ kind: 'off' });
        return;
      }
      show({ kind: 'loading' });
      const { createPendingStore, OnboardingWizardHost, planOnboarding } = await loadCode(
        () => import('./wizard.ts'),
      );
      const plan = await planOnboarding(app, { userId, workspaceId, forced });
      if (!isCurrent) return;
      if (plan) {
        const pending = createPendingStore(storage, userId);
        show({ kind: 'open', plan, pending, Wizard: OnboardingWizardHost });
      } else {
        show({ kind: 'off' });
        await markOnboardingDone(storage, userId);
      }
    }
    decide().catch((error: unknown) => {
      // The interface works without the first steps, and they come at the next start.
      console.warn('[onboarding] 引导没有打开', error);
      show({ kind: 'off' });
    });

    return () => {
      isCurrent = false;
    };
  }, [app, storage, userId, workspaceId]);

  const isCovering = gate.kind !== 'off';
  const latestOnCover = useLatest(onCover);
  useEffect(() => latestOnCover.current(isCovering), [isCovering, latestOnCover]);

  if (gate.kind === 'off') return null;
  if (gate.kind !== 'open') {
    return (
      <div className="qd-onb" aria-busy="true">
        {isSlow && <LoadingIndicator label={t(commonWords.loadingEllipsis)} />}
      </div>
    );
  }
  return (
    <gate.Wizard
      plan={gate.plan}
      pending={gate.pending}
      finish={({ welcome }) => {
        setGate({ kind: 'off' });
        gate.pending.clear();
        void markOnboardingDone(storage, userId);
        if (welcome) onWelcome();
        // Without a welcome it is the plan that has ended the steps.
        else void subscription.reload();
      }}
    />
  );
}
