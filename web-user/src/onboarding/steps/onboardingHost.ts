import type { Plan } from '@qd/contracts/billing.ts';
import type { ComponentType, ReactNode, RefObject } from 'react';
import type { ImportCandidateProject } from './import/importCandidates.ts';
import type { ImportBatchResult } from './import/importSessionsBatch.ts';
import type { OnboardingStep } from './stepRules.ts';

/** What the steps reach of the app around them. */
export interface OnboardingHost {
  steps: readonly OnboardingStep[];
  start?: OnboardingStep;
  plusPlan?: Plan;
  projects?: readonly ImportCandidateProject[];
  /** The ids of sessions that an earlier import has left. */
  resume?: readonly string[];
  /** The dialog that adds a subscription or a key. */
  renderModelSetup: (kind: ModelSetupKind, done: () => void, cancel: () => void) => ReactNode;
  importSessions?: (
    ids: readonly string[],
    onProgress: (done: number, total: number) => void,
    signal: AbortSignal,
  ) => Promise<ImportBatchResult>;
  /** Nothing is left to be imported later. */
  skipImport?: () => void;
  renderPlus: (onClose: () => void, onActivated: () => void) => ReactNode;
  LangPicker?: ComponentType<LangPickerProps>;
  finish: (options: FinishOptions) => void;
}

export interface LangPickerProps {
  /** What it hangs from. */
  anchor: RefObject<HTMLElement | null>;
  onClose: () => void;
}

export type ModelSetupKind = 'sub' | 'key';

export interface FinishOptions {
  /** The user goes on into the interface, and is welcomed there. */
  welcome?: true;
}
