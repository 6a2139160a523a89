import type { KeyboardEvent } from 'react';
import { usePreferences, type Scheme } from '#app/preferences/index.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, type IconName } from '#kit/ui/index.ts';
import { accountMenuTexts as texts } from './accountMenuTexts.ts';

const APPEARANCE_OPTIONS = [
  { value: 'light', icon: 'sun' },
  { value: 'dark', icon: 'moon' },
  { value: 'system', icon: 'computer' },
] as const satisfies readonly { value: Scheme; icon: IconName }[];

/** Light, dark, or as the system is: each shows at once. */
export function AppearanceRow() {
  const t = useT();
  const { scheme, chooseTheme } = usePreferences();

  function moveByKey(event: KeyboardEvent<HTMLElement>, position: number): void {
    const count = APPEARANCE_OPTIONS.length;
    const next = {
      ArrowLeft: (position + count - 1) % count,
      ArrowRight: (position + 1) % count,
      Home: 0,
      End: count - 1,
    }[event.key];
    if (next === undefined) return;
    // The menu around the row would move on as well.
    event.preventDefault();
    chooseTheme(APPEARANCE_OPTIONS[next]!.value);
    event.currentTarget.parentElement?.querySelectorAll<HTMLElement>('button')[next]?.focus();
  }

  return (
    <div role="group" aria-label={t(texts.appearance)} className="am-look">
      <Icon name="contrast" />
      <span className="lb">{t(texts.appearance)}</span>
      <span>
        {APPEARANCE_OPTIONS.map(({ value, icon }, position) => (
          <button
            key={value}
            type="button"
            role="menuitemradio"
            tabIndex={-1}
            aria-checked={value === scheme}
            aria-label={t(texts[value])}
            title={t(texts[value])}
            className={classNames(value === scheme && 'on')}
            onClick={() => chooseTheme(value)}
            onKeyDown={(event) => moveByKey(event, position)}
          >
            <Icon name={icon} />
          </button>
        ))}
      </span>
    </div>
  );
}
