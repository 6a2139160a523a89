import type { ModelConfig } from '@qd/contracts/models.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, type ReactNode, type RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import {
  classNames,
  harnessDisplayName,
  Icon,
  Menu,
  MenuSection,
  MenuSeparator,
  ModelChip,
  useDelayedFlag,
} from '#kit/ui/index.ts';
import {
  modelMenuTexts as texts,
  ModelSourceTabs,
  type ModelSourceTabsProps,
} from '../menu/index.ts';
import { byokModelsLabel } from '../sourceNames.ts';
import type { ModelPickerState } from './useModelPicker.ts';

/** After this time, any words are better than nothing. */
const NAMING_MS = 1000;

export interface ModelPickerMenuProps extends Pick<
  ModelSourceTabsProps,
  'onUpgrade' | 'plusLocked' | 'isHarnessFixed' | 'defaultRow' | 'onPick'
> {
  picker: ModelPickerState;
  /** What the model is called. */
  label: string;
  /** Tells that everything runs on one own key, `{models}`. */
  legacyKeyText: TextPair;
  busy?: boolean;
  /** Filled with the chip, for what else stands beside it. */
  chip?: RefObject<HTMLButtonElement | null>;
  /** Runs before the chip opens or closes the menu. */
  onPress?: () => void;
  /** The rows of the agents. */
  children: ReactNode;
}

/** The chip that names agent and model, and the menu of all that the user can choose instead. */
export function ModelPickerMenu(props: ModelPickerMenuProps) {
  const { picker, label, legacyKeyText, busy, chip, onPress, children, ...tabs } = props;
  const { harness, choice, data, others, isLegacyKey, model, words, currentTab, menu } = picker;
  const { config, sections, loading, configPending } = data;
  const t = useT();
  // The name is usually there at once. Until then, other words would only flash up.
  const isNaming = data.models === undefined && !(choice.model && data.nameOf(choice.model));
  const isSlow = useDelayedFlag(isNaming, NAMING_MS);
  const isNameless = isNaming && !isSlow;
  const ownChip = useRef<HTMLButtonElement>(null);
  const button = chip ?? ownChip;
  const parts = [harnessDisplayName(harness), label, words.title, words.account, words.note];
  return (
    <>
      <button
        ref={button}
        type="button"
        className={classNames('qd-chip model-chip', isNameless && 'is-nameless')}
        aria-label={t(texts.button, { v: parts.filter(Boolean).join(' · ') })}
        aria-haspopup="menu"
        aria-busy={busy}
        data-kb-open="model"
        onClick={() => {
          onPress?.();
          if (menu.isOpen) menu.close();
          else menu.open();
        }}
      >
        <ModelChip
          harness={harness}
          vendor={model?.vendor}
          label={isNameless ? '' : label}
          note={words.note}
          tail={<Icon name={busy ? 'loader' : 'chev-down'} size={12} />}
        />
      </button>
      <Menu
        open={menu.isOpen}
        onClose={menu.close}
        anchor={button}
        side="up"
        align="end"
        label={t(texts.menu)}
        className="model-menu"
      >
        <StartAtChoice />
        <MenuSection>{t(texts.harness)}</MenuSection>
        {children}
        <MenuSeparator />
        {isLegacyKey ? (
          <LegacyKeyNote config={config} text={legacyKeyText} />
        ) : (
          <ModelSourceTabs
            {...tabs}
            sections={sections}
            harness={harness}
            others={others}
            selected={choice}
            currentTab={currentTab}
            tab={menu.tab}
            onTab={menu.open}
            links={menu.links}
            loading={loading}
            configPending={configPending}
            myModels={config?.platform?.models_customized ? config.platform.models : undefined}
          />
        )}
      </Menu>
    </>
  );
}

function LegacyKeyNote({ config, text }: { config: ModelConfig | undefined; text: TextPair }) {
  const t = useT();
  const key = config?.byok ?? config?.byoks?.[0] ?? {};
  return (
    <>
      <MenuSection>{t(texts.model)}</MenuSection>
      <p className="model-note">{t(text, { models: byokModelsLabel(key, t) })}</p>
    </>
  );
}

/** Puts the focus on the last checked row, from where the arrow keys go on. */
function StartAtChoice() {
  const mark = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const rows = mark.current?.parentElement?.querySelectorAll<HTMLElement>('[aria-checked=true]');
    const row = rows && [...rows].at(-1);
    row?.focus({ preventScroll: true });
    row?.scrollIntoView({ block: 'nearest' });
  }, []);
  return <span ref={mark} hidden />;
}
