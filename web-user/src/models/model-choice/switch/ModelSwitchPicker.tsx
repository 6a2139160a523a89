import type { EffortLevel } from '@qd/contracts/common.ts';
import type { PreviewSwitchRequest, SwitchPreview } from '@qd/contracts/modelSwitch.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useCallback, useMemo, useRef } from 'react';
import { useT } from '#kit/text/useT.ts';
import { harnessDisplayName, HarnessIcon, Icon, MenuItem, useLatest } from '#kit/ui/index.ts';
import type { LoadedCapabilities } from '../../agent-capabilities/index.ts';
import { useAccounts } from '../accounts/index.ts';
import type { SourcePick } from '../choice.ts';
import { EffortPicker } from '../effort/index.ts';
import { isEffortLevel } from '../effortLevels.ts';
import { harnessesOf } from '../harnesses.ts';
import type { PickModel } from '../menu/index.ts';
import { ModelPickerMenu, useModelPicker } from '../picker/index.ts';
import {
  chosenModelText,
  defaultModelText,
  isPlusPick,
  sourceDisplayName,
  subscriptionSectionLabel,
} from '../sourceNames.ts';
import { previewSwitchRequest, sessionPick } from '../switchRequests.ts';
import { ultracodeBlock, ultracodeSwitchState } from '../ultracode.ts';
import { FixedEffort } from './FixedEffort.tsx';
import { switchChoice, type ModelSwitchChange } from './modelSwitch.ts';
import { SwitchConfirm } from './SwitchConfirm.tsx';
import { switchTexts as texts } from './switchTexts.ts';
import { useSwitchPreview } from './useSwitchPreview.ts';

export interface ModelSwitchPickerProps {
  session: Session;
  /** The effort that the user picked for the next messages. */
  picked?: EffortLevel;
  /** The session is about to run with another model than it says. */
  isSwitching?: boolean;
  onEffort: (effort: EffortLevel) => void;
  onSwitch: (change: ModelSwitchChange) => void;
  /** Asks the service what a switch would do. */
  preview: (request: PreviewSwitchRequest) => Promise<SwitchPreview>;
  /** Begins a new task with another agent. */
  onNewTaskWithHarness?: (harness: string) => void;
  /** What the agent can do in the user’s environment. */
  caps?: Partial<LoadedCapabilities>;
  ultracode?: boolean;
  onUltracode?: (on: boolean) => void;
  /** Offers the paid plan. */
  onUpgrade?: () => void;
  /** The paid plan is missing. */
  plusLocked?: boolean;
}

/** With which agent, model and effort a session runs, and the ways to change that within it. */
export function ModelSwitchPicker(props: ModelSwitchPickerProps) {
  const { session, picked, isSwitching = false, caps = {}, ultracode = false, onUltracode } = props;
  const { session_id: sessionId, harness = 'claude_code' } = session;
  const t = useT();
  const { prefs } = useAccounts();
  const chip = useRef<HTMLButtonElement>(null);
  const choice = useMemo(() => ({ model: session.model, ...sessionPick(session) }), [session]);
  const picker = useModelPicker({ harness, choice, sessionId });
  const { model, pick: currentPick, menu, data } = picker;
  const { sections, manifests } = data;
  const label = session.model
    ? model?.display_name || data.nameOf(session.model) || t(chosenModelText)
    : t(defaultModelText);

  const steps = useSwitchPreview({
    onChange: props.onSwitch,
    preview: async (wanted) => props.preview(previewSwitchRequest(session, wanted)),
  });
  const { pending } = steps;

  function sourceName(pick: SourcePick | undefined): string {
    if (!pick || isPlusPick(pick, sections.managed)) return 'Plus';
    return sourceDisplayName(
      { ...pick, accountName: subscriptionSectionLabel(sections, pick.ref) },
      t,
    );
  }

  const latestPick = useLatest<PickModel>((next, pick) => {
    prefs.recordRecent(next.name);
    const current = { model: isSwitching ? undefined : session.model, pick: currentPick };
    const wanted = switchChoice({ model: next, pick, current, pickedEffort: picked });
    if (!wanted) return;
    const target = next.display_name || next.name;
    // There may be a question first. It finds the focus here, wherever the menu was opened from.
    chip.current?.focus({ preventScroll: true });
    void steps.start({ choice: wanted, target, source: sourceName(pick ?? currentPick) });
  });
  const onPick = useCallback<PickModel>((...args) => latestPick.current(...args), [latestPick]);

  const { onNewTaskWithHarness } = props;
  const otherHarness = harnessesOf(manifests).find((other) => other !== harness);
  function startNewTask(other: string): void {
    const { effort } = prefs.get().newTask;
    prefs.saveNewTask({ harness: other, ...(effort && { effort }) });
    onNewTaskWithHarness?.(other);
  }

  const source = currentPick?.source;
  const cause = ultracodeBlock({ harness, capabilities: caps, source, model });
  const effort = picked ?? effortOf(session);
  return (
    <>
      <ModelPickerMenu
        picker={picker}
        chip={chip}
        label={label}
        legacyKeyText={texts.legacyKey}
        isHarnessFixed
        busy={pending?.state === 'asking'}
        onPress={steps.cancel}
        onUpgrade={props.onUpgrade}
        plusLocked={props.plusLocked}
        onPick={onPick}
        defaultRow={session.model ? undefined : { isChecked: true, onChoose: () => undefined }}
      >
        <MenuItem
          role="menuitemradio"
          aria-checked
          aria-disabled
          className="model-row"
          data-tip={t(texts.harnessFixed)}
          icon={<HarnessIcon harness={harness} />}
          meta={<Icon name="lock" size={14} />}
        >
          {harnessDisplayName(harness)}
        </MenuItem>
        {otherHarness && onNewTaskWithHarness && (
          <MenuItem
            meta={<Icon name="chev-right" size={12} />}
            onSelect={() => startNewTask(otherHarness)}
          >
            {t(texts.otherHarness)}
          </MenuItem>
        )}
      </ModelPickerMenu>
      {pending?.state === 'confirming' && (
        <SwitchConfirm
          pending={pending}
          anchor={chip}
          onClose={steps.cancel}
          onCancel={() => {
            steps.cancel();
            menu.open();
          }}
          onConfirm={steps.confirm}
        />
      )}
      <EffortPicker
        harness={harness}
        model={model}
        effort={effort}
        onChange={props.onEffort}
        taskKey={sessionId}
        isOnSubscription={source === 'user_subscription'}
        ultracode={ultracodeSwitchState({
          cause,
          capabilities: caps,
          source,
          on: ultracode,
          onChange: onUltracode,
        })}
        fixed={
          effort && (
            <FixedEffort
              harness={harness}
              model={session.model}
              effort={effort}
              // Whether it can be changed is known only with the models.
              tip={data.models && t(texts.effortFixed)}
              tail={data.models ? undefined : <Icon name="chev-down" size={12} />}
            />
          )
        }
      />
    </>
  );
}

function effortOf({ reasoning_effort: effort }: Session): EffortLevel | undefined {
  return isEffortLevel(effort) ? effort : undefined;
}
