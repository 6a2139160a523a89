/*
 * Draws the checkboxes of a long model list in growing portions. A marker element after the last
 * drawn row is observed, and the count rises as the user gets near it, up to the number of models.
 * Rows are memoized and share one unchanging callback, so ticking a model doesn't redraw the
 * others.
 */
import { memo, useCallback, useMemo, useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { createNearnessWatch, Icon, useGrowingCount, useLatest } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';

export interface ModelRowsProps {
  models: readonly string[];
  recommended: ReadonlySet<string>;
  selected: readonly string[];
  onToggle: (model: string) => void;
}

/** Models to tick. There may be hundreds: those far below are drawn when the user gets near. */
export function ModelRows({ models, recommended, selected, onToggle }: ModelRowsProps) {
  const end = useRef<HTMLSpanElement>(null);
  // The initializer runs once per mounted list, so renders share one watch. The selector must
  // match the class of the list that ModelDualPicker puts around these rows.
  const [watch] = useState(() => createNearnessWatch('.mdp-l'));
  const count = useGrowingCount(watch, end, models.length);
  // Each drawn row asks whether it is chosen; a Set spares a scan of the whole selection per row.
  const chosen = useMemo(() => new Set(selected), [selected]);
  const latestToggle = useLatest(onToggle);
  // The caller may pass a new onToggle at each render, bound to the selection of that moment.
  // Going through the ref calls the latest one, so a row that wasn't redrawn doesn't toggle on an
  // outdated selection, while the stable identity keeps memo effective.
  const toggle = useCallback((model: string) => latestToggle.current(model), [latestToggle]);

  return (
    <>
      {models.slice(0, count).map((model, index) => (
        <ModelRow
          key={model}
          model={model}
          isFirst={index === 0}
          isChosen={chosen.has(model)}
          isRecommended={recommended.has(model)}
          onToggle={toggle}
        />
      ))}
      <span ref={end} />
    </>
  );
}

interface ModelRowProps {
  model: string;
  /** The list is one stop on the way through the dialog. */
  isFirst: boolean;
  isChosen: boolean;
  isRecommended: boolean;
  onToggle: (model: string) => void;
}

const ModelRow = memo(function ModelRow({
  model,
  isFirst,
  isChosen,
  isRecommended,
  onToggle,
}: ModelRowProps) {
  const t = useT();
  return (
    <label className="mdp-r" title={model}>
      <input
        type="checkbox"
        aria-label={model}
        aria-description={isRecommended ? t(modelsTexts.recommendedModel) : undefined}
        tabIndex={isFirst ? 0 : -1}
        checked={isChosen}
        onChange={() => onToggle(model)}
      />
      <span className="mono cut">{model}</span>
      {isRecommended && (
        <small className="rec" data-tip={t(modelsTexts.recommendedModel)}>
          <Icon name="magic" size={12} />
          {/* The ids of gateways are longer, and need the room. */}
          {!model.includes('/') && <span>{t(modelsTexts.recommended)}</span>}
        </small>
      )}
    </label>
  );
});
