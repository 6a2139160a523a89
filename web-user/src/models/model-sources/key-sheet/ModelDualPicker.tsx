/*
 * Shows two lists side by side: a searchable one with checkboxes on the left, and the chosen
 * models, each a button that removes it, on the right. The caller owns the selection and the
 * search, so ticking, removing, typing and adding go out through callbacks and come back as new
 * props. Both lists share moveByKey: one row takes part in the Tab order, and the arrow keys reach
 * the rest.
 */
import { useRef, type KeyboardEvent } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, itemByKey, leaveRow, SearchInput, Status } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import './modelDualPicker.css';
import { ModelRows } from './ModelRows.tsx';

export interface ModelDualPickerProps {
  /** Model ids that pass the search. */
  rows: readonly string[];
  /** How many there are without the search. */
  total: number;
  recommended: ReadonlySet<string>;
  /** In the user's order. */
  selected: readonly string[];
  /**
   * Shown as it is in the search field. The caller has to have narrowed `rows` down by it already,
   * as nothing is filtered here.
   */
  query: string;
  onQuery: (query: string) => void;
  onToggle: (model: string) => void;
  /** Where an id can be added that the list lacks. */
  onAddTyped?: () => void;
  /** What could be added from the search, if anything. */
  addable?: string;
  /** Why that can't be added. */
  addError?: string;
  /**
   * Stands in the empty list when nothing is loading and the search is blank. Otherwise the
   * loading or no-match text takes its place.
   */
  emptyText: string;
  loading: boolean;
  /** The most rows that are drawn. */
  max: number;
  placeholder?: string;
}

/** Chooses models from a long list on the left. Those chosen stand on the right. */
export function ModelDualPicker({
  rows,
  total,
  recommended,
  selected,
  query,
  onQuery,
  onToggle,
  onAddTyped,
  addable,
  addError,
  emptyText,
  loading,
  max,
  placeholder,
}: ModelDualPickerProps) {
  const t = useT();
  const search = useRef<HTMLInputElement>(null);
  // A total of 0 becomes an empty string, so the heading shows no number rather than a zero.
  const count = loading ? t(modelsTexts.fetching) : total || '';
  // An id on offer counts as content: a search that matches nothing but could be added shows the
  // add button, without the no-match text.
  const isEmpty = rows.length === 0 && !addable;

  function emptyListText(): string {
    if (loading) return t(modelsTexts.loadingModels);
    return query.trim() ? t(modelsTexts.noMatches) : emptyText;
  }

  return (
    <div className="mdp">
      <section aria-label={t(modelsTexts.allModels)}>
        <div className="mdp-h">
          <span>{t(modelsTexts.allModels)}</span>
          <span>{count}</span>
        </div>
        <SearchInput
          ref={search}
          framed
          label={t(modelsTexts.findModelLabel)}
          placeholder={placeholder ?? t(modelsTexts.findModel)}
          value={query}
          onChange={({ target }) => onQuery(target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Enter confirms the characters being composed and
            // must not add a half-written id.
            if (event.key === 'Enter' && !isComposing(event.nativeEvent)) onAddTyped?.();
          }}
        />
        {addError && (
          <p className="mdp-err" role="alert">
            {addError}
          </p>
        )}
        <div
          role="group"
          aria-label={t(modelsTexts.modelList)}
          className="mdp-l"
          onKeyDown={moveByKey}
        >
          <ModelRows
            models={rows.slice(0, max)}
            recommended={recommended}
            selected={selected}
            onToggle={onToggle}
          />
          {addable && (
            <button type="button" className="mdp-r" onClick={onAddTyped}>
              <Icon name="plus" />
              <span className="cut">{t(modelsTexts.addModel, { name: addable })}</span>
            </button>
          )}
          {rows.length > max && <p>{t(modelsTexts.moreModels, { n: rows.length - max })}</p>}
          {isEmpty && <p>{emptyListText()}</p>}
        </div>
      </section>
      <section aria-label={t(modelsTexts.added)}>
        <div className="mdp-h">
          <span>{t(modelsTexts.added)}</span>
          <Status as="span">{selected.length}</Status>
        </div>
        <ul aria-label={t(modelsTexts.addedModels)} className="mdp-l" onKeyDown={moveByKey}>
          {selected.map((model, index) => (
            <li key={model}>
              <button
                type="button"
                className="mdp-r"
                aria-label={t(modelsTexts.removeModel, { name: model })}
                tabIndex={index === 0 ? 0 : -1}
                onClick={({ currentTarget }) => {
                  // Has to come before onToggle, which takes this row out of the list and the
                  // focused button with it. The search field is passed along as the place outside
                  // the rows.
                  leaveRow(currentTarget, search.current);
                  onToggle(model);
                }}
              >
                <span className="mono cut">{model}</span>
                <Icon name="close" size={14} />
              </button>
            </li>
          ))}
          {selected.length === 0 && <li className="mdp-none">{t(modelsTexts.noneAdded)}</li>}
        </ul>
      </section>
    </div>
  );
}

/** The arrow keys go through the rows of a list. */
function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  // Read from the DOM at each key press, so rows drawn later and the add button are included. The
  // selector covers both lists: checkboxes on the left, remove buttons on the right.
  const rows = event.currentTarget.querySelectorAll<HTMLElement>('input, button');
  const target = itemByKey(event.key, [...rows]);
  // Keys that lead to no row keep their normal effect, as preventDefault comes after this check.
  if (!target) return;
  event.preventDefault();
  target.focus();
}
