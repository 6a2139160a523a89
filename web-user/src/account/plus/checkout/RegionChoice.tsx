import type { Geo } from '@qd/contracts/workspace.ts';
import { useEffect, useRef, type KeyboardEvent } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import { CountryFlag } from '../CountryFlag.tsx';
import { geoLabel, isAvailable } from '../planGeos.ts';
import { plusTexts } from '../plusTexts.ts';
import { latencyBars } from './latency.ts';

export interface RegionChoiceProps {
  geos: readonly Geo[];
  chosenId: string;
  onChoose: (geoId: string) => void;
  latencies: ReadonlyMap<string, number>;
  disabled: boolean;
}

/** The regions in the service's order. Latencies arrive later and change nothing else. */
export function RegionChoice(props: RegionChoiceProps) {
  const { geos, chosenId, onChoose, latencies, disabled } = props;
  const t = useT();
  const group = useRef<HTMLDivElement>(null);

  // The sheet opened before there was anything to choose, and kept the focus for it.
  const isEmpty = geos.length === 0;
  useEffect(() => {
    const sheet = group.current?.closest('dialog');
    if (isEmpty || !sheet || document.activeElement !== sheet) return;
    group.current
      ?.querySelector<HTMLElement>('[aria-checked=true]')
      ?.focus({ preventScroll: true });
  }, [isEmpty]);

  function chooseByKey(event: KeyboardEvent): void {
    const next = disabled ? undefined : nextRegionByKey(geos, chosenId, event.key);
    if (next === undefined) return;
    event.preventDefault();
    onChoose(next);
    group.current?.querySelector<HTMLElement>(`[data-geo="${CSS.escape(next)}"]`)?.focus();
  }

  return (
    <div
      ref={group}
      className="sp-plus-rgs"
      role="radiogroup"
      aria-label={t(plusTexts.egressRegion)}
      onKeyDown={chooseByKey}
    >
      {geos.map((geo) => (
        <RegionOption
          key={geo.geo_id}
          region={geo}
          selected={geo.geo_id === chosenId}
          pick={() => onChoose(geo.geo_id)}
          disabled={disabled}
          latency={latencies.get(geo.geo_id)}
        />
      ))}
    </div>
  );
}

export interface RegionOptionProps {
  region: Geo;
  selected: boolean;
  pick: () => void;
  disabled: boolean;
  latency?: number | undefined;
}

function RegionOption({ region, selected, pick, disabled, latency }: RegionOptionProps) {
  const t = useT();
  const canBeHad = isAvailable(region);
  return (
    <button
      type="button"
      role="radio"
      aria-checked={selected}
      className={classNames('sp-plus-rg', !canBeHad && 'off')}
      tabIndex={selected ? 0 : -1}
      disabled={disabled || !canBeHad}
      title={region.name}
      data-geo={region.geo_id}
      onClick={pick}
    >
      <CountryFlag cc={region.country_code} />
      <span className="sp-plus-rg-name">{geoLabel(region)}</span>
      {!canBeHad && <small>{region.reason || t(plusTexts.unavailable)}</small>}
      {canBeHad && latency !== undefined && (
        <>
          <LatencyBars latency={latency} />
          <small>{latency} ms</small>
        </>
      )}
    </button>
  );
}

function LatencyBars({ latency }: { latency: number }) {
  return (
    <span className={`sp-plus-sig s${latencyBars(latency)}`} aria-hidden>
      <i />
      <i />
      <i />
    </span>
  );
}

/** Where a key leads among the regions that can be had, round both ends. */
export function nextRegionByKey(
  geos: readonly Geo[],
  chosenId: string,
  key: string,
): string | undefined {
  const ids = geos.filter(isAvailable).map(({ geo_id }) => geo_id);
  const index = ids.indexOf(chosenId);
  switch (key) {
    case 'Home':
      return ids[0];
    case 'End':
      return ids.at(-1);
    case 'ArrowRight':
    case 'ArrowDown':
      return ids[(index + 1) % ids.length];
    case 'ArrowLeft':
    case 'ArrowUp':
      return index === -1 ? ids[0] : ids.at(index - 1);
    default:
      return undefined;
  }
}
