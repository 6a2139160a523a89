import { useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, Status } from '#kit/ui/index.ts';
import { KeyCaps } from './KeyCaps.tsx';
import { filterPaletteItems, type PaletteItem } from './paletteItems.ts';
import { ShortcutOverlay } from './ShortcutOverlay.tsx';
import { shortcutTexts } from './shortcutTexts.ts';

export interface CommandMenuProps {
  /** Called once: what the menu offers stays the same while it is open. */
  listItems: () => PaletteItem[];
  onClose: () => void;
  /** The menu has to be gone before the command runs. */
  onRun: (item: PaletteItem) => void;
}

/** Runs any command by its name. The focus stays in the search field. */
export function CommandMenu({ listItems, onClose, onRun }: CommandMenuProps) {
  const t = useT();
  const [items] = useState(listItems);
  const [query, setQuery] = useState('');
  const [selected, setSelected] = useState(0);
  const selectedOption = useRef<HTMLDivElement>(null);
  const matches = filterPaletteItems(items, query);

  useLayoutEffect(() => {
    selectedOption.current?.scrollIntoView({ block: 'nearest' });
  }, [selected, query]);

  function search(text: string): void {
    setQuery(text);
    setSelected(0);
  }

  function handleKey(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent) || matches.length === 0) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      event.preventDefault();
      setSelected((selected + step + matches.length) % matches.length);
    }
    const item = matches[selected];
    if (event.key === 'Enter' && item) {
      // The key would go on as a new line in the message that gets the focus back.
      event.preventDefault();
      onRun(item);
    }
  }

  return (
    <ShortcutOverlay label={t(shortcutTexts.palette)} className="kb-pal" onClose={onClose}>
      <div className="kb-q">
        <Icon name="search" />
        <input
          data-autofocus
          role="combobox"
          aria-expanded
          aria-controls="kb-pl"
          aria-activedescendant={matches.length > 0 ? `kb-o-${selected}` : undefined}
          aria-autocomplete="list"
          aria-label={t(shortcutTexts.search)}
          placeholder={t(shortcutTexts.search)}
          autoComplete="off"
          spellCheck={false}
          value={query}
          onChange={(event) => search(event.target.value)}
          onKeyDown={handleKey}
        />
      </div>
      <div
        id="kb-pl"
        className="kb-pl"
        role="listbox"
        aria-label={t(shortcutTexts.commands)}
        // A press leaves the focus in the search field.
        onMouseDown={(event) => event.preventDefault()}
      >
        {matches.map((item, index) => (
          <div
            key={item.id}
            id={`kb-o-${index}`}
            ref={index === selected ? selectedOption : undefined}
            className={classNames('kb-it', index === selected && 'on')}
            role="option"
            aria-selected={index === selected}
            onPointerMove={() => setSelected(index)}
            onClick={() => onRun(item)}
          >
            <span className="cut">{item.title}</span>
            <small>{item.group}</small>
            <span className="sp" />
            {item.key && <KeyCaps label={item.key} />}
          </div>
        ))}
      </div>
      {matches.length === 0 && <Status className="kb-none">{t(shortcutTexts.noMatch)}</Status>}
    </ShortcutOverlay>
  );
}
