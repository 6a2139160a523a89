/*
 * Mounts the onboarding wizard four times, each in a frame of fixed size, with one fake host whose
 * steps vary. The first three differ in the step they begin with; the last has the import step
 * alone, with sessions to resume. Finishing only shows a toast, and an import never ends, so each
 * wizard can be clicked through without effect outside the page.
 */
import type { Plan } from '@qd/contracts/billing.ts';
import type { ReactNode } from 'react';
import type { ImportCandidateProject } from '#onboarding/steps/import/importCandidates.ts';
import type { OnboardingHost } from '#onboarding/steps/onboardingHost.ts';
import { OnboardingWizard } from '#onboarding/steps/OnboardingWizard.tsx';
import { useToast } from '#kit/ui/index.ts';

/** Each of the first steps, as in a window of its own. */
export default function Onboarding() {
  const toast = useToast();
  const host: OnboardingHost = {
    steps: ['env'],
    plusPlan: plan,
    projects,
    // The model and plus steps get no content of their own here.
    renderModelSetup: () => null,
    renderPlus: () => null,
    finish: () => toast('finish'),
    // Reports 3 of 7 at once and returns a promise that never settles, which holds the import in
    // progress.
    importSessions: (_ids, onProgress) => {
      onProgress(3, 7);
      return new Promise(() => {});
    },
  };
  return (
    <div style={{ display: 'grid', gap: 'var(--sp-24)' }}>
      <Window>
        <OnboardingWizard host={host} />
      </Window>
      <Window>
        <OnboardingWizard host={{ ...host, steps: ['model', 'env'] }} />
      </Window>
      <Window>
        <OnboardingWizard host={{ ...host, steps: ['import', 'env'] }} />
      </Window>
      <Window>
        <OnboardingWizard host={{ ...host, steps: ['import'], resume: ['tea-shop 1', 'api 0'] }} />
      </Window>
    </div>
  );
}

/** What is fixed inside it is fixed to it. */
function Window({ children }: { children: ReactNode }) {
  // Strict containment makes the box the containing block for fixed descendants and clips them. It
  // also ignores the content's size, so without the width and height the box would collapse.
  return (
    <div style={{ width: 1080, height: 720, contain: 'strict', outline: '1px solid gray' }}>
      {children}
    </div>
  );
}

const plan: Plan = {
  ...{ plan_id: 'plus', status: 'on_sale', vcpu: 4, memory_gib: 8, disk_gib: 80 },
  public_ip: true,
};

const DAY_MS = 86_400_000;

/**
 * Each session is a day older than the one before: project('api', 2, 2) gives 'api 0' from two
 * days ago and 'api 1' from three. The resume list above uses ids of this form, so a change to the
 * format must be made there too.
 */
function project(name: string, count: number, ageDays: number): ImportCandidateProject {
  const sessions = Array.from({ length: count }, (_, index) => ({
    ...{ id: `${name} ${index}`, title: `${name}: session number ${index + 1}` },
    at: Date.now() - (ageDays + index) * DAY_MS,
  }));
  return { key: name, name, path: `~/Projects/${name}`, sessions };
}

const projects = [
  project('tea-shop', 34, 0),
  project('api', 2, 2),
  project('label-printer', 21, 64),
];
