/*
 * Lets the user choose where new tasks run by default, and stores the choice through the
 * platform's local-run port. The outer component draws nothing unless the port can both load and
 * save; the inner one loads the stored value and appears once it has it. A new choice shows at
 * once, then gives way to what saving returns, or to the earlier value if saving fails.
 */
import type { DefaultRunLocation, LocalRunPort } from '@qd/core/platform/localRun.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { Select, SettingsRow, useToast } from '#kit/ui/index.ts';
import { runnerTexts as texts } from './runnerTexts.ts';

/**
 * The keys are also the options of the select, in this order. `satisfies` makes the compiler
 * refuse a location that has no entry.
 */
const choices = {
  auto: { label: texts.auto, said: texts.nowAuto },
  cloud: { label: texts.alwaysCloud, said: texts.nowCloud },
} satisfies Record<DefaultRunLocation, { label: TextPair; said: TextPair }>;

const LOCATIONS = Object.keys(choices) as DefaultRunLocation[];

/** Where new tasks run unless the user says otherwise. */
export function DefaultRunLocationRow() {
  const { getDefaultRunLocation: load, setDefaultRunLocation: save } =
    useAppServices().platform.localRun ?? {};
  return load && save && <LocationRow load={load} save={save} />;
}

interface LocationRowProps {
  load: NonNullable<LocalRunPort['getDefaultRunLocation']>;
  save: NonNullable<LocalRunPort['setDefaultRunLocation']>;
}

function LocationRow({ load, save }: LocationRowProps) {
  const t = useT();
  const toast = useToast();
  const [location, setLocation] = useState<DefaultRunLocation>();
  const [isSaving, setIsSaving] = useState(false);
  // A load that fails counts as `auto`, so the row still appears. `isGone` keeps an answer from
  // setting state after the component has gone or `load` has changed.
  useEffect(() => {
    let isGone = false;
    void load()
      .catch(() => 'auto' as const)
      .then((stored) => isGone || setLocation(stored));
    return () => {
      isGone = true;
    };
  }, [load]);
  if (!location) return null;

  async function choose(next: DefaultRunLocation): Promise<void> {
    // Answers that cross would show what isn't stored.
    if (isSaving) return;
    setIsSaving(true);
    setLocation(next);
    try {
      // What the port reports as stored wins over what was asked for, in the select and in the
      // toast.
      const stored = await save(next);
      setLocation(stored);
      toast(t(choices[stored].said));
    } catch (error) {
      // `location` is still the value from the render in which the user chose, not `next`. If
      // `auto` was shown and saving `cloud` fails, the select goes back to `auto`.
      setLocation(location);
      toast(t(texts.notSaved, { err: uiErrorText(error) }), { error: true });
    } finally {
      setIsSaving(false);
    }
  }

  return (
    <div className="sgroup">
      <SettingsRow title={t(texts.defaultLocation)}>
        <Select
          aria-label={t(texts.defaultLocation)}
          value={location}
          options={LOCATIONS.map((value) => ({ value, label: t(choices[value].label) }))}
          onChange={(next) => void choose(next)}
        />
      </SettingsRow>
    </div>
  );
}
