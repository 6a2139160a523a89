import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type RefObject,
} from 'react';
import { createPortal } from 'react-dom';
import { languageCode, LANGUAGES } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { closeByEscape, Icon, SearchInput, showInTopLayer, useLatest } from '#kit/ui/index.ts';
import { languagePickerTexts as texts } from './accountMenuTexts.ts';
import './LanguagePicker.css';
import { placeLanguagePicker } from './placeLanguagePicker.ts';

export interface LanguagePickerProps {
  /** What it hangs from. */
  anchor: RefObject<HTMLElement | null>;
  /** On one line with the right edge of the anchor, in place of its left edge. */
  right?: boolean;
  onPick: (code: string) => void;
  onClose: () => void;
  boxRef?: RefObject<HTMLDivElement | null>;
}

/** The languages of the interface, each by its own name. */
export function LanguagePicker({ anchor, right, onPick, onClose, boxRef }: LanguagePickerProps) {
  const t = useT();
  const ownBox = useRef<HTMLDivElement>(null);
  const box = boxRef ?? ownBox;
  const latestClose = useLatest(onClose);
  const [query, setQuery] = useState('');
  const current = languageCode();
  const found = LANGUAGES.filter(({ name, en, code }) =>
    `${name} ${en} ${code}`.toLowerCase().includes(query.trim().toLowerCase()),
  );

  useLayoutEffect(() => {
    function place(): void {
      const picker = box.current;
      const edges = anchor.current?.getBoundingClientRect();
      if (!picker || !edges) return;
      const size = { width: picker.offsetWidth, height: picker.offsetHeight };
      const viewport = { width: innerWidth, height: innerHeight };
      const { left, top } = placeLanguagePicker({ anchor: edges, size, viewport, right });
      Object.assign(picker.style, { left: `${left}px`, top: `${top}px`, visibility: 'visible' });
    }
    if (box.current) showInTopLayer(box.current);
    place();
    box.current?.querySelector('input')?.focus({ preventScroll: true });
    window.addEventListener('resize', place);
    return () => window.removeEventListener('resize', place);
  }, [anchor, box, right]);
  useEffect(() => closeByEscape(() => latestClose.current()), [latestClose]);

  function moveByKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const stops = [...(box.current?.querySelectorAll<HTMLElement>('input, [role=option]') ?? [])];
    const position = stops.indexOf(document.activeElement as HTMLElement);
    stops[Math.max(0, Math.min(position + step, stops.length - 1))]?.focus();
  }

  return createPortal(
    <div
      ref={box}
      role="dialog"
      aria-label={t(texts.dialog)}
      className="qd-float lp-box"
      onKeyDown={moveByKey}
    >
      <SearchInput
        label={t(texts.search)}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      <div role="listbox" aria-label={t(texts.list)}>
        {found.map(({ code, name, en }) => (
          <button
            key={code}
            type="button"
            role="option"
            aria-selected={code === current}
            className="lp-it"
            lang={code}
            onClick={() => onPick(code)}
          >
            <Icon name="check" />
            {name}
            <small>{en}</small>
          </button>
        ))}
      </div>
      {found.length === 0 && <p className="lp-none">{t(texts.none)}</p>}
    </div>,
    document.body,
  );
}
