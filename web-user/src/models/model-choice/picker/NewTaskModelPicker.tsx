/*
 * Lets the user choose agent, model and effort for the next task and turns each choice into a new
 * `NewTaskChoice`. The parent owns that choice: it comes in as `value` and goes back whole through
 * `onChange`. `useModelPicker` supplies the offered data and the menu state, while
 * `useChoiceCorrections` watches the same data and replaces what has been withdrawn. A change of
 * agent takes two rounds: first the choice loses its model and source, then an effect fills them
 * in once the sections of the new agent have loaded.
 */
import type { ModelConfig } from '@qd/contracts/models.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useCallback, useEffect } from 'react';
import { useShowToast } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { harnessDisplayName, HarnessIcon, Icon, MenuItem, useLatest } from '#kit/ui/index.ts';
import type { LoadedCapabilities } from '../../agent-capabilities/index.ts';
import { useAccounts } from '../accounts/index.ts';
import type { NewTaskChoice } from '../choice.ts';
import { EffortPicker } from '../effort/index.ts';
import { tabDefaultPick, type ModelTab, type PickModel } from '../menu/index.ts';
import { chosenModelText, credentialSourceOf, defaultModelText } from '../sourceNames.ts';
import { ultracodeBlock, ultracodeSwitchState } from '../ultracode.ts';
import { withoutModel, withoutUltra, withPicked } from './corrections.ts';
import { ModelPickerMenu } from './ModelPickerMenu.tsx';
import { useChoiceCorrections } from './useChoiceCorrections.ts';
import { useModelPicker } from './useModelPicker.ts';

const texts = {
  switched: { zh: '已换成 {h} · {model}', en: 'Switched to {h} · {model}' },
  legacyKey: { zh: '使用自带 API Key：{models}', en: 'Using your own API key: {models}' },
} satisfies Record<string, TextPair>;

export interface NewTaskModelPickerProps {
  value: NewTaskChoice;
  /** `isAutomatic` when a choice was only corrected. That is nobody’s wish, so don’t remember it. */
  onChange: (value: NewTaskChoice, isAutomatic: boolean) => void;
  /** What the agent can do in the user’s environment. */
  caps?: Partial<LoadedCapabilities>;
  /**
   * Owned by the parent like `value`; a change is only asked for through `onUltracode`.
   */
  ultracode?: boolean;
  /** Without it there is no Ultracode switch. */
  onUltracode?: (on: boolean) => void;
  /** Offers the paid plan. */
  onUpgrade?: () => void;
  /** The paid plan is missing. */
  plusLocked?: boolean;
  /** The task won’t run where the effort `ultra` can. */
  noUltra?: boolean;
}

/** With which agent, model and effort the next task runs, and whose account pays for it. */
export function NewTaskModelPicker(props: NewTaskModelPickerProps) {
  const { value, onChange, caps = {}, ultracode = false, onUltracode, noUltra = false } = props;
  const { harness } = value;
  const t = useT();
  const showToast = useShowToast();
  const { prefs } = useAccounts();
  const picker = useModelPicker({ harness, choice: value });
  const { data, menu, currentTab } = picker;
  const { manifests, config, models, sections } = data;
  // Both the Ultracode check and the effort menu get this reduced record, so efforts `low`,
  // `high`, `ultra` become `low`, `high` in both.
  const model = picker.model && noUltra ? withoutUltra(picker.model) : picker.model;
  const noteHarnessChange = useChoiceCorrections({
    value,
    data,
    noUltra,
    onCorrect: (corrected) => onChange(corrected, true),
  });

  // The source that the picker resolved wins over the configured one.
  const source = picker.pick?.source ?? credentialSourceOf(config);
  const cause = ultracodeBlock({ harness, capabilities: caps, source, model });
  // A cause isn't acted on while capabilities load or manifests or models are unknown, or the
  // user's switch would be lost to data still on its way. With `caps` left out, `loading` is
  // undefined and counts as loaded.
  const mustTurnOff = ultracode && cause !== null && !caps.loading && Boolean(manifests && models);
  const latestUltracode = useLatest(onUltracode);
  // Depends on the boolean and not on the callback, so a parent that passes a new function on each
  // render doesn't get repeated calls.
  useEffect(() => {
    if (mustTurnOff) latestUltracode.current?.(false);
  }, [mustTurnOff, latestUltracode]);

  function chooseHarness(next: string): void {
    // The menu stays on the tab that it shows.
    menu.open(menu.tab ?? currentTab);
    // Reported all the same, with `false`: a choice that was only corrected so far becomes the
    // user's own.
    if (next === harness) return onChange(value, false);
    // Keeps the choice that is being left, for the effect that looks for its model on the new
    // agent.
    noteHarnessChange(next);
    // Model and source must go, because the effect fills in only a choice that has neither. The
    // effort stays.
    onChange(withoutModel({ ...value, harness: next }), false);
  }

  const latestPick = useLatest<PickModel>((picked, pick, fix) => {
    // An explicit pick ends a pending change of agent, so data that arrives later can't bring back
    // the earlier model.
    noteHarnessChange(undefined);
    prefs.recordRecent(picked.name);
    const name = picked.display_name || picked.name;
    if (fix) showToast(t(texts.switched, { h: harnessDisplayName(fix), model: name }));
    // `fix` is the agent to switch to, if the pick needs one. The old effort stays only if
    // `validEffort` accepts it for the new model.
    onChange(withPicked({ ...value, harness: fix ?? harness }, { model: picked, pick }), false);
  });
  // Keeps its identity across renders, yet runs the latest closure with the current `value` and
  // `harness`.
  const onPick = useCallback<PickModel>((...args) => latestPick.current(...args), [latestPick]);

  function chooseDefault(tab: ModelTab): void {
    const usual = tabDefaultPick(tab, sections);
    // A tab with a default stores that model explicitly; otherwise the choice is left without
    // model and source.
    if (usual) onPick(usual.model, usual.pick);
    else onChange(withoutModel(value), false);
  }

  const name = value.model ?? defaultModelName(value, config);
  // A chosen name without any record still reads as a chosen model, never as the default.
  const label = name
    ? (model?.display_name ?? data.nameOf(name) ?? t(chosenModelText))
    : t(defaultModelText);
  return (
    <>
      <ModelPickerMenu
        picker={picker}
        label={label}
        legacyKeyText={texts.legacyKey}
        onUpgrade={props.onUpgrade}
        plusLocked={props.plusLocked}
        onPick={onPick}
        defaultRow={{ isChecked: !value.model, onChoose: chooseDefault }}
      >
        {picker.harnesses.map((id) => (
          <MenuItem
            key={id}
            keepOpen
            role="menuitemradio"
            aria-checked={id === harness}
            className="model-row"
            icon={<HarnessIcon harness={id} />}
            meta={id === harness ? <Icon name="check" /> : undefined}
            onSelect={() => chooseHarness(id)}
          >
            {harnessDisplayName(id)}
          </MenuItem>
        ))}
      </ModelPickerMenu>
      <EffortPicker
        harness={harness}
        model={model}
        effort={value.effort}
        onChange={(effort) => onChange({ ...value, effort }, false)}
        isOnSubscription={source === 'user_subscription'}
        ultracode={ultracodeSwitchState({
          cause,
          capabilities: caps,
          source,
          on: ultracode,
          onChange: onUltracode,
        })}
      />
    </>
  );
}

/** An older service names the model of the user's only key. */
function defaultModelName(
  { source }: NewTaskChoice,
  { active_source, byok }: ModelConfig = {},
): string | undefined {
  // Without a config `active_source` is undefined, so no name results. A choice set to another
  // source doesn't take the key's model either.
  const isOwnKey = active_source === 'byok' && (!source || source === 'user_api_key');
  return isOwnKey ? (byok?.model ?? byok?.models?.[0]) : undefined;
}
