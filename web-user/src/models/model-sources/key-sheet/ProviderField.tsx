/*
 * Implements a combobox: the field shows the chosen provider, becomes a search once the user
 * types, and steers a list of matches. `query` and `highlight` are the local state, and the
 * options follow from them and `value` at each render. A click on an option, Enter and leaving the
 * field all end in pick, which closes the list and drops the search. The focus stays in the field,
 * so the highlighted option is made known through aria-activedescendant.
 */
import { useEffect, useId, useRef, useState, type KeyboardEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, closeByEscape, Field, Icon, Input, NO_AUTOFILL_PROPS } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import {
  BYOK_PROVIDERS,
  findProvider,
  ProviderGlyph,
  providerName,
  type ByokProvider,
} from '../providers/index.ts';
import { CUSTOM_PROVIDER } from './useKeyForm.ts';

export interface ProviderFieldProps {
  /** A provider's id or `custom`. */
  value: string | undefined;
  /** Why no other can be chosen. */
  fixedReason?: string;
  onPick?: (provider: string) => void;
}

const groupTexts = { gw: modelsTexts.gateways, vd: modelsTexts.vendors };

/** Finds a provider by what the user types. One's own endpoint is always among the options. */
export function ProviderField({ value, fixedReason, onPick }: ProviderFieldProps) {
  const t = useT();
  const listId = useId();
  const list = useRef<HTMLUListElement>(null);
  // Undefined means no search is going on and the field shows the chosen name. An empty string is
  // a search that the user has cleared, and keeps the field empty.
  const [query, setQuery] = useState<string>();
  /** The place in the open list. */
  const [highlight, setHighlight] = useState<number>();
  // Undefined means closed. A highlight of -1 is an open list in which nothing is highlighted.
  const isOpen = highlight !== undefined;

  const found = BYOK_PROVIDERS.filter((provider) => matches(provider, query ?? ''));
  // Never empty, as the custom endpoint closes it whatever the search. The arrow keys follow this
  // order, while the list is drawn group by group, so both agree as long as BYOK_PROVIDERS has its
  // `gw` rows before its `vd` rows.
  const ids = [...found.map(({ id }) => id), CUSTOM_PROVIDER];
  // A typed key goes to the picked provider at once: Enter picks no other until the user searches or moves.
  const start = ids.findIndex((id) => id === value);
  // Without a highlight the chosen provider counts, or -1 if there is none or the search hides it.
  // The upper bound keeps the place within the options.
  const current = Math.min(highlight ?? start, ids.length - 1);
  const open = () => setHighlight(current);
  const optionId = (id: string) => `${listId}-${id}`;

  // What closeByEscape returns serves as the effect's cleanup, so Escape is handled here only
  // while the list is open.
  useEffect(() => (isOpen ? closeByEscape(() => setHighlight(undefined)) : undefined), [isOpen]);
  useEffect(() => {
    list.current?.querySelector('.is-on')?.scrollIntoView({ block: 'nearest' });
  }, [isOpen, current]);

  const chosen = findProvider(value);
  // An id that isn't in the table is shown under the name of the custom provider. Without a value
  // the field falls back to its placeholder.
  const chosenName = chosen ? providerName(chosen, t) : value && t(modelsTexts.customProvider);

  // Called without an id it only closes and discards the search, which brings the chosen name
  // back.
  function pick(id: string | undefined): void {
    setHighlight(undefined);
    setQuery(undefined);
    if (id) onPick?.(id);
  }

  function moveByKey(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    const { key } = event;
    if (key === 'ArrowDown') {
      // Also opens a closed list, one place past the chosen provider. With 5 options, 4 goes to 0,
      // and -1 goes to 0 as well.
      setHighlight((current + 1) % ids.length);
    } else if (key === 'ArrowUp' && isOpen) {
      // With 5 options, 3 goes to 2, while 0 and -1 both go to 4, the last one.
      setHighlight((current > 0 ? current : ids.length) - 1);
    } else if (key === 'Enter' && isOpen) {
      // At -1 there is no such id, so Enter closes the list and picks nothing.
      pick(ids[current]);
    } else {
      // Leaves before preventDefault, so that letters, Tab and the rest work as usual.
      return;
    }
    event.preventDefault();
  }

  const option = (id: string, name: string, detail: string) => (
    <li
      key={id}
      id={optionId(id)}
      role="option"
      aria-selected={id === value}
      className={classNames('pf-o', id === ids[current] && 'is-on')}
      onClick={() => pick(id)}
    >
      <ProviderGlyph id={id} size={18} />
      <span className="cut">{name}</span>
      <small className={classNames('cut', id !== CUSTOM_PROVIDER && 'mono')}>{detail}</small>
    </li>
  );

  return (
    <Field label={t(modelsTexts.provider)}>
      <div className="pf" data-tip={fixedReason}>
        {value && <ProviderGlyph id={value} size={18} />}
        <Input
          {...NO_AUTOFILL_PROPS}
          role="combobox"
          aria-expanded={isOpen}
          aria-controls={listId}
          aria-autocomplete="list"
          aria-activedescendant={isOpen && ids[current] ? optionId(ids[current]) : undefined}
          placeholder={t(modelsTexts.findProvider)}
          value={query ?? chosenName ?? ''}
          disabled={fixedReason !== undefined}
          onFocus={({ currentTarget }) => {
            // Whoever is searching has only been in another window.
            if (query !== undefined) return;
            // With the name selected, the first typed character replaces it instead of being added
            // to it.
            currentTarget.select();
            if (!value) open();
          }}
          onClick={open}
          onBlur={({ currentTarget }) => {
            // When the whole window loses focus, the field remains the document's active element,
            // so the list and the search survive a look at another window.
            if (document.activeElement !== currentTarget) pick(undefined);
          }}
          onChange={({ target }) => {
            setQuery(target.value);
            // A cleared search highlights nothing, so Enter can't pick by accident. Any other text
            // highlights the first match, or the custom endpoint if no provider matches.
            setHighlight(target.value.trim() === '' ? -1 : 0);
          }}
          onKeyDown={moveByKey}
        />
        <Icon name="chev-down" />
        {isOpen && (
          <ul
            ref={list}
            id={listId}
            role="listbox"
            aria-label={t(modelsTexts.providerList)}
            className="pf-l"
            // Tab leads on, and doesn't stop at what scrolls.
            tabIndex={-1}
            // The focus stays in the field.
            onMouseDown={(event) => event.preventDefault()}
          >
            {(['gw', 'vd'] as const).map((group) => {
              const rows = found.filter((provider) => provider.group === group);
              return (
                rows.length > 0 && [
                  <li key={group} role="presentation" className="qd-menu-sec">
                    {t(groupTexts[group])}
                  </li>,
                  ...rows.map((row) => option(row.id, providerName(row, t), hostOf(row))),
                ]
              );
            })}
            <li role="presentation" className="qd-menu-sec">
              {t(commonWords.other)}
            </li>
            {option(CUSTOM_PROVIDER, t(modelsTexts.customProvider), t(modelsTexts.ownAddress))}
          </ul>
        )}
      </div>
    </Field>
  );
}

/**
 * Ignores case and outer spaces, and finds a provider by either name, id, keywords or host. A
 * blank query is contained in any text, so it matches every provider.
 */
function matches(provider: ByokProvider, query: string): boolean {
  const { name, en = '', id, kw = '' } = provider;
  const words = [name, en, id, kw, hostOf(provider)].join(' ').toLowerCase();
  return words.includes(query.trim().toLowerCase());
}

/**
 * Keeps what stands between the scheme and the first slash: `host/v1` after the scheme gives
 * `host`.
 */
function hostOf({ base }: ByokProvider): string {
  return base.replace('https://', '').split('/')[0] ?? '';
}
