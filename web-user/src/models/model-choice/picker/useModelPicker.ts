import type { Model } from '@qd/contracts/models.ts';
import { useMemo, useState } from 'react';
import { useRefreshChoices } from '#app/accounts/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useModelSettings, usePickerRequest, type ModelSettingsLinks } from '../accounts/index.ts';
import type { ModelChoice, SourcePick } from '../choice.ts';
import { harnessList } from '../harnesses.ts';
import { choiceStillOffered, pickOf, usualPick } from '../lookups.ts';
import { tabOfChoice, type ModelTab } from '../menu/index.ts';
import {
  useHarnessModelSections,
  useOtherHarnessSections,
  type HarnessModelSections,
  type OtherHarnessSections,
} from '../useHarnessModels.ts';
import { chosenModel } from './corrections.ts';
import { sourceWords, type SourceWords } from './sourceWords.ts';

export interface ModelPickerOptions {
  harness: string;
  choice: ModelChoice;
  /** Without one the picker is that of the next task. */
  sessionId?: string;
  /** Other screens may open it. */
  isEnabled?: boolean;
}

export interface ModelPickerState {
  harness: string;
  choice: ModelChoice;
  data: HarnessModelSections;
  /** The agents that are offered. */
  harnesses: readonly string[];
  others: readonly OtherHarnessSections[];
  /** An older service, which runs everything on one own key. */
  isLegacyKey: boolean;
  /** The record of the chosen model. */
  model?: Model;
  /** The source that runs the task, chosen or not. */
  pick?: SourcePick;
  words: SourceWords;
  /** The tab that holds the choice. */
  currentTab: ModelTab;
  menu: ModelMenuState;
}

export interface ModelMenuState {
  isOpen: boolean;
  /** The tab to which the user has turned since the menu opened. */
  tab?: ModelTab;
  open: (tab?: ModelTab) => void;
  close: () => void;
  links: ModelSettingsLinks;
}

/** What a chip shows of a choice, and what its menu offers. */
export function useModelPicker(options: ModelPickerOptions): ModelPickerState {
  const { harness, choice, sessionId, isEnabled = true } = options;
  const t = useT();
  const menu = useModelMenu({ harness, sessionId, isEnabled });
  const data = useHarnessModelSections(harness);
  const { manifests, config, models, sections, loading } = data;
  const harnesses = useMemo(() => harnessList(manifests), [manifests]);
  const isLegacyKey = config?.active_source === 'byok' && !sections.fromChoices && !loading;
  const others = useOtherHarnessSections(harness, harnesses, menu.isOpen && !isLegacyKey);

  // A running session stays on its source, also when that is no longer offered.
  const isKept = sessionId !== undefined || choiceStillOffered(sections, choice);
  const pick = (isKept ? pickOf(choice) : undefined) ?? usualPick(sections, choice.model);
  return {
    harness,
    choice,
    data,
    harnesses,
    others,
    isLegacyKey,
    model: chosenModel(choice, { models, sections }),
    pick,
    words: sourceWords({ pick, sections, config }, t),
    currentTab: tabOfChoice(sections, choice),
    menu,
  };
}

function useModelMenu({
  harness,
  sessionId,
  isEnabled = true,
}: Omit<ModelPickerOptions, 'choice'>): ModelMenuState {
  const [state, setState] = useState<{ isOpen: boolean; tab?: ModelTab }>({ isOpen: false });
  const open = (tab?: ModelTab) => setState({ isOpen: true, tab });
  const close = () => setState({ isOpen: false });

  useRefreshChoices(harness, state.isOpen);
  usePickerRequest({ sessionId, isEnabled, onOpen: () => open() });
  const links = useModelSettings({ onLeave: close, onAdded: open });
  return { ...state, open, close, links };
}
