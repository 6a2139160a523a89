import type { TextPair } from '@qd/core/text.ts';
import { useId, useRef, type KeyboardEvent } from 'react';
import type { Scheme } from '#app/preferences/index.ts';
import { useSettingsHostPrefs } from '#app/settings-bridge/index.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import {
  Icon,
  PALETTES,
  SegmentedControl,
  SettingsSection,
  type IconName,
  type PaletteId,
} from '#kit/ui/index.ts';
import './AppearancePane.css';

const texts = {
  theme: { zh: '主题', en: 'Theme' },
  mode: { zh: '显示模式', en: 'Display mode' },
  light: { zh: '浅色', en: 'Light' },
  dark: { zh: '深色', en: 'Dark' },
  system: { zh: '跟随系统', en: 'System' },
  hint: {
    zh: '「跟随系统」会在所选主题的浅色与深色之间切换。',
    en: 'System switches between the light and dark versions of your chosen theme.',
  },
} satisfies Record<string, TextPair>;

const DISPLAY_MODES = [
  { value: 'light', icon: 'sun' },
  { value: 'dark', icon: 'moon' },
  { value: 'system', icon: 'computer' },
] as const satisfies readonly { value: Scheme; icon: IconName }[];

/** How the interface looks on this computer. */
export function AppearancePane() {
  const t = useT();
  const { family, chooseFamily, scheme, chooseScheme } = useSettingsHostPrefs();
  return (
    <>
      <ThemeChoice chosen={family} onChoose={chooseFamily} />
      <SettingsSection title={t(texts.mode)} />
      <SegmentedControl
        label={t(texts.mode)}
        value={scheme}
        onChange={chooseScheme}
        options={DISPLAY_MODES.map(({ value, icon }) => ({
          value,
          label: t(texts[value]),
          icon: <Icon name={icon} />,
        }))}
      />
      <small className="ap-hint">{t(texts.hint)}</small>
    </>
  );
}

interface ThemeChoiceProps {
  chosen: PaletteId;
  onChoose: (family: PaletteId) => void;
}

function ThemeChoice({ chosen, onChoose }: ThemeChoiceProps) {
  const t = useT();
  const lang = useLang();
  const titleId = useId();
  const group = useRef<HTMLDivElement>(null);

  function chooseByKey(event: KeyboardEvent): void {
    const current = PALETTES.findIndex(({ id }) => id === chosen);
    const index = arrowKeyIndex(event.key, current, PALETTES.length);
    if (index === undefined) return;
    event.preventDefault();
    onChoose(PALETTES[index]!.id);
    group.current?.querySelectorAll('button')[index]?.focus({ preventScroll: true });
  }

  return (
    <>
      <SettingsSection title={<span id={titleId}>{t(texts.theme)}</span>} />
      <div
        ref={group}
        className="ap-themes"
        role="radiogroup"
        aria-labelledby={titleId}
        onKeyDown={chooseByKey}
      >
        {PALETTES.map(({ id, name, light, dark }) => {
          const forms = [t(light), t(dark)].join(' · ');
          const isChosen = id === chosen;
          return (
            <button
              key={id}
              type="button"
              role="radio"
              aria-checked={isChosen}
              aria-label={lang === 'zh' ? `${t(name)}（${forms}）` : `${t(name)} (${forms})`}
              tabIndex={isChosen ? 0 : -1}
              onClick={() => onChoose(id)}
            >
              <span className="ap-look" aria-hidden>
                <Preview family={id} scheme="light" />
                <Preview family={id} scheme="dark" />
              </span>
              <span className="ap-name">
                {t(name)}
                {isChosen && <Icon name="check" />}
              </span>
              <small>{forms}</small>
            </button>
          );
        })}
      </div>
    </>
  );
}

/** A page in small. Its attributes give it the colours of that theme, whichever is in force. */
function Preview({ family, scheme }: { family: PaletteId; scheme: 'light' | 'dark' }) {
  return (
    <span className="ap-page" data-palette={family} data-theme={scheme}>
      <i />
      <i />
      <i />
      <i />
    </span>
  );
}

/** Where a key leads from an item of a round of choices. Undefined for a key that leads nowhere. */
function arrowKeyIndex(key: string, index: number, count: number): number | undefined {
  switch (key) {
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    case 'ArrowLeft':
    case 'ArrowUp':
      return (index - 1 + count) % count;
    case 'ArrowRight':
    case 'ArrowDown':
      return (index + 1) % count;
    default:
      return undefined;
  }
}
