/*
 * Turns a workspace's environment into flags and four labelled steps for the interface. A pending
 * operation may first replace the stored state, then the resulting state and the phase select one
 * call of describe, which builds the whole result. Since describe takes a single flag name, two
 * flags can't be set together. Nothing is stored between calls.
 */
import type { Environment } from '@qd/contracts/workspace.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';

const provisionStepTexts = {
  paid: { zh: '已支付', en: 'Paid' },
  paidHint: {
    zh: '开发期支付为桩，视为已支付',
    en: 'Payment is stubbed in development and treated as paid',
  },
  machine: { zh: '创建机器', en: 'Create machine' },
  init: { zh: '初始化', en: 'Initialize' },
  ready: { zh: '就绪', en: 'Ready' },
  failedHint: {
    zh: '开通失败，已保留工作空间与出口 IP，平台会自动重试',
    en: 'Setup failed. Your workspace and egress IP are kept, and we’ll retry automatically',
  },
  initHint: {
    zh: '准备工作区与 Agent 适配程序',
    en: 'Preparing the workspace and the Agent adapter',
  },
  replaceHint: {
    zh: '故障替换：换新实例并重挂数据卷',
    en: 'Replacing after a failure: new instance, reattaching the data volume',
  },
  vmHint: { zh: '资源平台开通专属 VM', en: 'Setting up your dedicated VM' },
  creatingHint: { zh: '正在创建机器并初始化', en: 'Creating and initializing the machine' },
  retainedHint: { zh: '停机保留中，续费后恢复', en: 'Stopped and kept. Resumes after you renew' },
} satisfies Record<string, TextPair>;

/** How far a cloud server is on its way to running. At most one of the flags is set. */
export interface ProvisionState {
  ready: boolean;
  failed: boolean;
  /** There is none, and nobody is making one. */
  needsProvision: boolean;
  /** It was there before, with its files. */
  restoring: boolean;
  /**
   * In the order paid, machine, init, ready.
   */
  steps: ProvisionStep[];
}

export interface ProvisionStep {
  key: 'paid' | 'machine' | 'init' | 'ready';
  label: string;
  state: 'done' | 'active' | 'pending' | 'failed';
  hint?: string;
}

/**
 * A bare state, or a state together with the hint to show for it.
 */
type StepState = ProvisionStep['state'] | [state: ProvisionStep['state'], hint: string];
type Flag = Exclude<keyof ProvisionState, 'steps'>;

/** The texts are in the language of this moment. */
export function provisionState(
  env: Environment | null | undefined,
  phase = env?.provision_phase,
): ProvisionState {
  const t = (key: keyof typeof provisionStepTexts) => translate(provisionStepTexts[key]);
  // No environment counts as a deleted one: null gives needsProvision with the three steps after
  // payment pending.
  const state = env ? effectiveState(env) : 'deleted';

  switch (state) {
    case 'running':
      return describe('ready', 'done', 'done', 'done');
    case 'failed':
      // An empty reason also falls back to the general hint, which ?? would not do.
      return describe('failed', ['failed', env?.failure_reason || t('failedHint')]);
    case 'provisioning':
    case 'replacing': {
      // Both states go through the same phases. Only a replacement sets a flag, since a first
      // setup has nothing to restore.
      const isReplacing = state === 'replacing';
      const flag = isReplacing ? 'restoring' : undefined;
      if (phase === 'initializing') return describe(flag, 'done', ['active', t('initHint')]);
      if (phase === 'creating_instance') {
        return describe(flag, ['active', t(isReplacing ? 'replaceHint' : 'vmHint')]);
      }
      // Without one of the two phases above, it can't be told which step is under way, so machine
      // and init both show as active. A retained server with a pending resume and no phase ends
      // here: restoring, "active active pending".
      return describe(flag, ['active', t(isReplacing ? 'replaceHint' : 'creatingHint')], 'active');
    }
    case 'retained':
      return describe('restoring', 'done', 'done', ['pending', t('retainedHint')]);
    case 'deleted':
      return describe('needsProvision');
    default:
      // A state not named above sets no flag and leaves the steps after payment pending.
      return describe(undefined);
  }
}

/** What the service has begun counts before what the server still is. */
function effectiveState({ state, pending_operation }: Environment): Environment['state'] {
  // A pending operation counts only while the server is off. For a running server with a pending
  // resume, the switch below gets false, matches no case and returns "running".
  const isOff = ['retained', 'failed', 'deleted'].includes(state);
  switch (isOff && pending_operation?.kind) {
    case 'provision':
      return 'provisioning';
    case 'resume':
    case 'replace':
      return 'replacing';
    default:
      return state;
  }
}

/**
 * Steps left out are pending, so callers name only those that have got further or need a hint.
 */
function describe(
  flag: Flag | undefined,
  machine: StepState = 'pending',
  init: StepState = 'pending',
  ready: StepState = 'pending',
): ProvisionState {
  const paid: StepState = ['done', translate(provisionStepTexts.paidHint)];
  // Object.entries keeps the order of the literal, which thus sets the order of the steps shown.
  // It types the keys as plain strings, hence the cast.
  const steps = Object.entries({ paid, machine, init, ready }) as [
    ProvisionStep['key'],
    StepState,
  ][];
  return {
    ready: flag === 'ready',
    failed: flag === 'failed',
    needsProvision: flag === 'needsProvision',
    restoring: flag === 'restoring',
    steps: steps.map(([key, step]) => {
      // A bare state leaves the hint undefined.
      const [state, hint] = typeof step === 'string' ? [step] : step;
      return { key, label: translate(provisionStepTexts[key]), state, hint };
    }),
  };
}
