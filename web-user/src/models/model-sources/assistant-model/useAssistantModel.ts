import type { Model, ModelConfig } from '@qd/contracts/models.ts';
import { useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useIsMounted, useToast } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import { keyModels } from '../providers/index.ts';
import type { ModelSourceRef } from '../source.ts';
import {
  assistantModelCandidates,
  isPlatformSourceDisabled,
  loadAssistantModel,
  saveAssistantModel,
} from './assistantRequests.ts';
import { heldAssistantView } from './assistantView.ts';

/** What the menu offers, or why that couldn't be read. */
interface Choices {
  models: readonly Model[];
  failure: string;
  /** Whoever opened it by key goes on inside. */
  isByKey: boolean;
}

export type AssistantChanged = (config?: ModelConfig) => void;

/** A source's model for background work, and the menu that changes it. */
export function useAssistantModel(target: ModelSourceRef, onChanged: AssistantChanged) {
  const t = useT();
  const toast = useToast();
  const { call } = useSettingsEnv();
  const isMounted = useIsMounted();
  const [isLoading, setIsLoading] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [choices, setChoices] = useState<Choices>();

  const facts = JSON.stringify([target.current, modelsOf(target)]);
  const { data, setData: setView } = useAsyncData(
    () => loadAssistantModel(call, target),
    [],
    [facts],
  );
  const view = data ?? heldAssistantView(target);

  async function open(isByKey: boolean): Promise<void> {
    setIsLoading(true);
    const fresh = await loadAssistantModel(call, target);
    setView(fresh);
    const opened: Choices = { models: [], failure: '', isByKey };
    try {
      opened.models = fresh.candidates ?? (await assistantModelCandidates(call, target));
    } catch (error) {
      opened.failure = errorMessage(error);
    }
    setIsLoading(false);
    setChoices(opened);
  }

  function toggle(isByKey: boolean): void {
    if (choices) setChoices(undefined);
    else if (!isLoading && !isSaving) void open(isByKey);
  }

  async function choose(name: string): Promise<void> {
    const model = choices?.models.find((one) => one.name === name) ?? { name };
    setIsSaving(true);
    try {
      const config = await saveAssistantModel(call, target, name);
      if (!isMounted.current) return;
      // The owner's new record may take a moment.
      setView({ ...view, label: { kind: 'set', model } });
      onChanged(config);
      toast(t(modelsTexts.assistantChanged, { name: model.display_name || name }));
    } catch (error) {
      if (!isMounted.current) return;
      if (target.kind === 'platform' && isPlatformSourceDisabled(error)) {
        toast(t(modelsTexts.balanceSourceOff), { error: true });
        onChanged();
      } else {
        toast(t(modelsTexts.opFailed, { err: errorMessage(error) }), { error: true });
      }
    } finally {
      setIsSaving(false);
    }
  }

  return { view, choices, close: () => setChoices(undefined), isLoading, isSaving, toggle, choose };
}

function modelsOf(target: ModelSourceRef): readonly string[] {
  if (target.kind === 'byok') return keyModels(target.key);
  return target.kind === 'platform' ? target.models : [];
}
