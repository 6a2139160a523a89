import type { EffortLevel } from '@qd/contracts/common.ts';
import type {
  CredentialSource,
  DefaultChoice,
  Model,
  UnavailableSubscription,
} from '@qd/contracts/models.ts';

/** The source that a choice runs on and that pays for it. */
export interface SourcePick {
  source: CredentialSource;
  /** Of a subscription. */
  provider?: string;
  /** The subscription account or the own key. */
  ref?: string;
}

/** What a task runs with. Without a model it is the default one, without a source the usual one. */
export interface ModelChoice extends Partial<SourcePick> {
  model?: string;
}

/** What the next task is to run with. */
export interface NewTaskChoice extends ModelChoice {
  harness: string;
  effort?: EffortLevel;
}

/** All that an agent can run on, as every model picker reads it. */
export interface ModelChoiceSections {
  /** Subscriptions first, then own keys, then the platform. */
  readonly sections: readonly ModelChoiceSection[];
  /** There is more to choose from than the platform's models. */
  readonly showTitles: boolean;
  /** Each model counts once, however many sources offer it. */
  readonly total: number;
  /** False for the plain catalog, which names no sources. */
  readonly fromChoices: boolean;
  /** What the service suggests, unless that is only what the user took last. */
  readonly serverDefault?: DefaultChoice;
  readonly unavailableSubs?: readonly UnavailableSubscription[];
  /** The keys that belong to the paid plan. */
  readonly managed?: readonly string[];
}

/** One subscription account, all own keys together, the platform, or the plain catalog. */
export interface ModelChoiceSection {
  readonly key: string;
  readonly source: CredentialSource | 'catalog';
  readonly provider?: string;
  readonly title: string;
  readonly isDefault: boolean;
  readonly planLabel?: string;
  readonly accountHint?: string;
  /** Of a subscription: the account and the user's name for it. */
  readonly ref?: string;
  readonly label?: string;
  readonly parts: readonly ModelChoicePart[];
  readonly models: readonly Model[];
}

/** The models of one key, or of one vendor. */
export interface ModelChoicePart {
  readonly key: string;
  readonly vendor?: string;
  readonly sourceRef?: string;
  /** The user's name for the key. */
  readonly keyLabel?: string;
  /** The vendor's name, where the section has several parts. */
  readonly label?: string;
  /** The key's own list couldn't be read; these are models of the same vendor. */
  readonly degraded: boolean;
  readonly isDefault: boolean;
  readonly models: readonly Model[];
}
