import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton, Menu, MenuItem, MenuSection, MenuSeparator } from '#kit/ui/index.ts';
import { useSplitView } from './splitContext.ts';
import { EMPTY_SPLIT, isSplit, resizeSplit, SPLIT_PANE_COUNTS, swapCells } from './splitState.ts';
import { splitTexts as texts } from './splitTexts.ts';

/** Chooses how many chats stand side by side. Shows nothing in windows without room for two. */
export function SplitLayoutPicker() {
  const t = useT();
  const split = useSplitView();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  if (!split?.available) return null;

  const { view, routeId, commit } = split;
  const label = t(texts.split);
  return (
    <>
      <IconButton
        ref={button}
        icon={<Icon name="split" size={17} />}
        label={label}
        pressed={isSplit(view)}
        aria-haspopup="menu"
        onClick={() => setIsOpen((wasOpen) => !wasOpen)}
      />
      <Menu open={isOpen} onClose={() => setIsOpen(false)} anchor={button} label={label}>
        <MenuSection>{label}</MenuSection>
        {SPLIT_PANE_COUNTS.map((count) => (
          <MenuItem
            key={count}
            role="menuitemradio"
            aria-checked={view.n === count}
            icon={<PaneBlocks count={count} />}
            meta={view.n === count ? <Icon name="check" /> : undefined}
            onSelect={() => view.n !== count && commit(resizeSplit(view, count, 'c', routeId))}
          >
            {t(texts.panes, { n: count })}
          </MenuItem>
        ))}
        {isSplit(view) && (
          <>
            <MenuSeparator />
            <MenuItem
              icon={<Icon name="swap" />}
              onSelect={() => commit(swapCells(view, view.act, (view.act + 1) % view.n))}
            >
              {t(texts.swap)}
            </MenuItem>
            <MenuItem icon={<Icon name="close" />} onSelect={() => commit(EMPTY_SPLIT)}>
              {t(texts.exit)}
            </MenuItem>
          </>
        )}
      </Menu>
    </>
  );
}

function PaneBlocks({ count }: { count: number }) {
  return (
    <span className="pg-n" data-n={count} aria-hidden>
      {Array.from({ length: count }, (_, index) => (
        <i key={index} />
      ))}
    </span>
  );
}
