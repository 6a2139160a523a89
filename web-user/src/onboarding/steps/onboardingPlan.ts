import type { Plan } from '@qd/contracts/billing.ts';
import type { ModelConfig } from '@qd/contracts/models.ts';
import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import type { AppServices } from '#app/appServices.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { pickOnSalePlan, plusIsOn, plusStateOf } from '#account/plus/index.ts';
import { scanImportCandidates, type ImportCandidateProject } from './import/importCandidates.ts';
import { readPendingImports, resumeSessionIds } from './import/pendingImports.ts';
import { chooseOnboardingSteps, isModelConfigured, type OnboardingStep } from './stepRules.ts';

/** What a user is shown at the start. */
export interface OnboardingPlan {
  /** At least one, in order. */
  steps: readonly OnboardingStep[];
  /** Opened first, in place of the first of all. */
  start?: OnboardingStep;
  /** The user's model sources, where they could be read. */
  cfg: ModelConfig | null;
  /** The plan on sale. */
  plusPlan?: Plan;
  /** Sessions on this computer that could be brought in. */
  projects: readonly ImportCandidateProject[];
  byId: ReadonlyMap<string, LocalSession>;
  /** Those that an earlier import has not come to. */
  resume?: readonly string[];
}

export interface PlanOnboardingOptions {
  userId: string;
  workspaceId: string;
  forced: OnboardingStep | undefined;
}

const GATE_LOAD_TIMEOUT_MS = 8_000;
const NO_CANDIDATES = { projects: [], byId: new Map<string, LocalSession>() };

/** Finds out what this user still needs. Nothing when there is nothing to show. */
export async function planOnboarding(
  { api: { call }, platform }: Pick<AppServices, 'api' | 'platform'>,
  { userId, workspaceId, forced }: PlanOnboardingOptions,
): Promise<OnboardingPlan | undefined> {
  const { caps, localImport, storage } = platform;
  const canImport = forced === 'import' && RELEASE_FEATURES.d4Import && caps.canRunLocal;
  const port = canImport ? localImport : undefined;
  const [cfg, subscription, plans, candidates = NO_CANDIDATES, pending] = await Promise.all([
    forced === 'model' ? inTime(call('account.GetModelConfig', {})) : undefined,
    inTime(call('billing.GetSubscription', { workspace_id: workspaceId })),
    inTime(call('billing.ListPlans', {})),
    port && inTime(scanImportCandidates(port, call)),
    port && inTime(readPendingImports(storage, userId)),
  ]);

  const { projects, byId } = candidates;
  const steps = chooseOnboardingSteps(
    {
      plusOn: plusIsOn(plusStateOf(subscription)),
      modelConfigured: isModelConfigured(cfg),
      hasCandidates: projects.length > 0,
    },
    forced,
  );
  if (steps.length === 0) return undefined;

  const plusPlan = pickOnSalePlan(plans?.plans);
  const resume = resumeSessionIds(pending, projects, byId);
  const wanted = forced ?? (resume.length > 0 ? 'import' : undefined);
  return {
    steps,
    cfg: cfg ?? null,
    projects,
    byId,
    ...(wanted && steps.includes(wanted) && { start: wanted }),
    ...(plusPlan && { plusPlan }),
    ...(resume.length > 0 && { resume }),
  };
}

/** Nothing when it fails or takes too long: the user waits for it with an empty window. */
function inTime<Result>(load: Promise<Result>): Promise<Result | undefined> {
  const tooLate = () => new Error('Too late');
  return withTimeout(sharedScheduler(), load, GATE_LOAD_TIMEOUT_MS, tooLate).catch(() => undefined);
}
