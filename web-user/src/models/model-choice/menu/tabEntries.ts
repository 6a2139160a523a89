/*
 * Turns the sources of the current agent and of other agents into one ordered list of entries for
 * a tab of the menu. A subscription section gives one entry, a key section one for each part that
 * belongs to the tab. Ids built from the source's ref let the same account or key be recognised
 * across agents, so that it is listed once. The list then goes to groupTabEntries for its headings
 * and to checkedEntry for the row to check.
 */
import type { CredentialSource, Model, UnavailableSubscription } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';
import type {
  ModelChoice,
  ModelChoicePart,
  ModelChoiceSection,
  ModelChoiceSections,
  SourcePick,
} from '../choice.ts';
import { pickForModel, pickOf, sameSource } from '../lookups.ts';
import { providerName, sameInBoth, vendorTexts, vendorLabel } from '../sourceNames.ts';
import type { OtherHarnessSections } from '../useHarnessModels.ts';
import { tabEntryTexts as texts } from './menuTexts.ts';
import { tabOfSource, type ModelTab } from './tabs.ts';

/** One subscription account or one key within a tab of the model menu. */
export interface TabEntry {
  /**
   * Starts with `sub:` or `key:`. It must come out the same for one source whichever agent reports
   * it, since duplicates are dropped by it.
   */
  readonly id: string;
  readonly source: CredentialSource;
  readonly provider?: string;
  readonly ref?: string;
  readonly vendor?: string;
  readonly title: TextPair;
  readonly tip?: TextPair;
  /**
   * Taken over from a key's part; subscriptions are never marked so.
   */
  readonly degraded: boolean;
  readonly models: readonly Model[];
  /** The current agent can run on it. */
  readonly ok: boolean;
  /** Why it can't, or why there are no models. */
  readonly why?: TextPair;
  /** The agent that can. */
  readonly fix?: string;
}

/**
 * Reduces an entry to what identifies its source, leaving out empty fields, so that it can be
 * compared with a choice or handed on as a pick.
 */
export function entryPick({ source, provider, ref }: TabEntry): SourcePick {
  return { source, ...(provider && { provider }), ...(ref && { ref }) };
}

export interface TabEntriesInput {
  tab: ModelTab;
  sections: ModelChoiceSections;
  harness: string;
  others: readonly OtherHarnessSections[];
}

/** What the user has for a tab: what the agent can run on first, then the rest with the reason. */
export function tabEntries({ tab, sections, harness, others }: TabEntriesInput): TabEntry[] {
  const own = sourceEntries(sections, tab);
  const listed = new Set(own.map(({ id }) => id));
  // Has to run before the unavailable subscriptions are filtered. An account that another agent
  // can use is then listed with that agent as its fix, and its unavailable record, which knows of
  // no fix, is dropped.
  const foreign = foreignEntries({ tab, harness, others }, listed);
  for (const { id } of foreign) listed.add(id);

  // Only subscriptions are reported as unavailable, so the other tabs have none to add.
  const unavailable = (tab === 'sub' ? (sections.unavailableSubs ?? []) : [])
    .map((subscription) => unavailableSubscriptionEntry(subscription, harness))
    .filter(({ id }) => !listed.has(id));
  // An unavailable subscription can still be ok, for instance when its plan isn't covered. Those
  // stand with the agent's own sources, ahead of everything that needs another agent.
  return [
    ...own,
    ...unavailable.filter(({ ok }) => ok),
    ...foreign,
    ...unavailable.filter(({ ok }) => !ok),
  ];
}

/** What one agent can run on in a tab. The platform's own models aren't among them. */
export function sourceEntries(all: ModelChoiceSections, tab: ModelTab): TabEntry[] {
  return all.sections.flatMap((section) => {
    if (section.source === 'user_subscription') {
      return tab === 'sub' ? [subscriptionEntry(section)] : [];
    }
    if (section.source !== 'user_api_key') return [];
    // One section may hold keys for two tabs: a part whose ref is among the managed ids goes to
    // Plus, the others to the key tab.
    return section.parts
      .filter(
        ({ sourceRef: ref }) => tabOfSource({ source: 'user_api_key', ref }, all.managed) === tab,
      )
      .map((part) => keyEntry(part, tab));
  });
}

function subscriptionEntry(section: ModelChoiceSection): TabEntry {
  const { ref, provider, label, accountHint, planLabel, models } = section;
  const name = provider ? sameInBoth(providerName(provider)) : texts.yours;
  return {
    id: subscriptionEntryId(ref || provider),
    source: 'user_subscription',
    provider,
    ref,
    title: label ? sameInBoth(label) : withHint(name, accountHint),
    tip: withHint(nameAndPlan(provider, planLabel), accountHint),
    degraded: false,
    models,
    ok: true,
  };
}

function keyEntry(
  { key, vendor, sourceRef, keyLabel, degraded, models }: ModelChoicePart,
  tab: ModelTab,
): TabEntry {
  const name = keyLabel ? sameInBoth(keyLabel) : lookUp(vendorTexts, vendor);
  // Falls back from the ref to the vendor and then to the part's own key, skipping empty values.
  return {
    id: `key:${sourceRef || vendor || key}`,
    source: 'user_api_key',
    ref: sourceRef,
    vendor,
    title: tab === 'plus' ? sameInBoth('Plus') : (name ?? sameInBoth('API Key')),
    degraded,
    models,
    ok: true,
  };
}

/** What only other agents can run on. Each source is listed once, with the first agent that can. */
function foreignEntries(
  { tab, harness, others }: Omit<TabEntriesInput, 'sections'>,
  listed: ReadonlySet<string>,
): TabEntry[] {
  // Maps and sets keep insertion order, so both the entries and the agents of each follow the
  // order of `others`.
  const found = new Map<string, { entry: TabEntry; harnesses: Set<string> }>();
  for (const other of others) {
    for (const entry of sourceEntries(other.sections, tab)) {
      // What the current agent can use, or has listed already, needs no hint to switch.
      if (listed.has(entry.id)) continue;
      const known = found.get(entry.id);
      if (known) known.harnesses.add(other.harness);
      else found.set(entry.id, { entry, harnesses: new Set([other.harness]) });
    }
  }

  const current = harnessDisplayName(harness);
  return [...found.values()].map(({ entry, harnesses }) => {
    // The set is created with one agent in it, so the first is there; the default merely satisfies
    // the type.
    const [fix = harness] = harnesses;
    const isSubscription = entry.source === 'user_subscription';
    // A key fails on its API format whoever else can use it. A subscription names the other agent
    // if there is just one, as in “Codex only”; with two or more it says that the current agent is
    // not supported.
    const why = !isSubscription
      ? formatPair(texts.otherFormat, { h: current })
      : harnesses.size === 1
        ? formatPair(texts.onlyFor, { h: harnessDisplayName(fix) })
        : formatPair(texts.notFor, { h: current });
    return { ...entry, ok: false, why, fix };
  });
}

function unavailableSubscriptionEntry(
  { source_ref, provider, plan_label, label, cause }: UnavailableSubscription,
  harness: string,
): TabEntry {
  return {
    id: subscriptionEntryId(source_ref),
    source: 'user_subscription',
    provider,
    ref: source_ref,
    title: sameInBoth(label || providerName(provider)),
    tip: nameAndPlan(provider, plan_label),
    degraded: false,
    models: [],
    ok: cause !== 'harness_unsupported',
    why: unavailableText(cause, plan_label, harness),
  };
}

function unavailableText(
  cause: UnavailableSubscription['cause'],
  plan: string | undefined,
  harness: string,
): TextPair | undefined {
  switch (cause) {
    case 'harness_unsupported':
      return formatPair(texts.harnessUnsupported, { h: harnessDisplayName(harness) });
    case 'plan_not_covered':
      return plan ? formatPair(texts.planNotCovered, { plan }) : texts.thisPlanNotCovered;
    case 'no_models':
      return texts.noSubscriptionModels;
    // A cause without a text here leaves the entry without a reason instead of failing.
    default:
      return undefined;
  }
}

/** The entry whose row is checked: of several that offer the chosen model, the one that runs it. */
export function checkedEntry(
  entries: readonly TabEntry[],
  all: ModelChoiceSections,
  choice: ModelChoice,
): TabEntry | undefined {
  const { model } = choice;
  if (!model) return undefined;
  // A choice that names no source is resolved to one first, so that of two keys offering the same
  // model only one is checked.
  const pick = pickOf(choice) ?? pickForModel(all, model);
  // Entries of other agents may offer the same name but are passed over, as they aren't ok. If no
  // source can be found, the first entry with the name wins.
  return entries.find(
    (entry) =>
      entry.ok &&
      entry.models.some(({ name }) => name === model) &&
      (!pick || sameSource(entryPick(entry), pick)),
  );
}

export interface EntryGroup {
  readonly key: string;
  readonly title: TextPair;
  readonly entries: readonly TabEntry[];
}

/** Several keys of one vendor stand below one heading. One of nobody in particular has its own name. */
export function groupTabEntries(entries: readonly TabEntry[], tab: ModelTab): EntryGroup[] {
  // Only the key tab merges by vendor. Every other entry is keyed by its id and forms a group of
  // its own, placed where its first member stood.
  const byKey = Map.groupBy(entries, ({ id, vendor }) =>
    tab === 'key' && vendor && vendor !== 'other' ? `vendor:${vendor}` : id,
  );
  return [...byKey].map(([key, members]) => {
    const [first] = members;
    // Ids begin with `sub:` or `key:`, so this prefix marks a merged group, whose members share
    // one vendor. A group has at least one member, which makes `first!` hold.
    const vendor = key.startsWith('vendor:') ? first!.vendor : undefined;
    return { key, title: vendor ? vendorLabel(vendor) : first!.title, entries: members };
  });
}

function subscriptionEntryId(ref = ''): string {
  return `sub:${ref}`;
}

function nameAndPlan(provider: string | undefined, planLabel: string | undefined): TextPair {
  const name = provider ? sameInBoth(providerName(provider)) : texts.yours;
  const usual = provider === 'claude' ? texts.planUnknown : texts.subscription;
  // A missing plan label reads “plan unknown” for claude and plain “subscription” for other
  // providers.
  return formatPair(texts.nameAndPlan, { name, plan: planLabel ? sameInBoth(planLabel) : usual });
}

function withHint(name: TextPair, hint: string | undefined): TextPair {
  return hint ? formatPair(texts.withHint, { name, hint }) : name;
}
