import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { Fragment, useMemo, useRef, useState } from 'react';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  HarnessIcon,
  harnessDisplayName,
  Icon,
  Menu,
  MenuItem,
  MenuSection,
  MenuSeparator,
  SearchInput,
} from '#kit/ui/index.ts';
import {
  hiddenCount,
  importCategory,
  isImportable,
  type HiddenCategory,
  type ImportFilter,
  type SourceFilter,
} from './localSessions.ts';
import { localTexts as texts } from './localTexts.ts';

export interface ListToolbarProps {
  sessions: readonly LocalSession[];
  /** How many more the list leaves out, whatever the filter. */
  internalCount: number | undefined;
  filter: ImportFilter;
  onChange: (change: Partial<Omit<ImportFilter, 'hide'>>) => void;
}

const SOURCES: readonly SourceFilter[] = ['all', 'codex', 'claude_code'];
const HIDDEN_CATEGORIES: readonly HiddenCategory[] = ['own', 'temp'];

/** Says what the list shows, and what it leaves out. */
export function ListToolbar(props: ListToolbarProps) {
  const t = useT();
  return (
    <div className="im-b">
      <SourceMenu {...props} />
      <SearchInput
        framed
        label={t(texts.search)}
        value={props.filter.query}
        onChange={({ target }) => props.onChange({ query: target.value })}
      />
      <HiddenMenu {...props} />
    </div>
  );
}

const nameOf = (source: SourceFilter) =>
  source === 'all' ? translate(texts.allSources) : harnessDisplayName(source);

function SourceIcon({ source }: { source: SourceFilter }) {
  return source === 'all' ? <Icon name="sliders" /> : <HarnessIcon harness={source} />;
}

function SourceMenu(props: ListToolbarProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const { source } = props.filter;
  return (
    <>
      <Button
        ref={button}
        variant="plain"
        aria-haspopup="menu"
        aria-label={`${t(texts.source)}: ${nameOf(source)}`}
        onClick={() => setIsOpen(!isOpen)}
      >
        <SourceIcon source={source} />
        {nameOf(source)}
        <Icon name="chev-down" size={12} />
      </Button>
      <Menu open={isOpen} onClose={() => setIsOpen(false)} anchor={button} label={t(texts.source)}>
        <SourceItems {...props} />
      </Menu>
    </>
  );
}

/** Of its own, so that nothing is counted while the menu is closed. */
function SourceItems({ sessions, filter, onChange }: ListToolbarProps) {
  const left = sessions.filter((session) => isImportable(session) && !filter.hide.has(session.id));
  return SOURCES.map((source) => (
    <Fragment key={source}>
      <MenuItem
        role="menuitemradio"
        aria-checked={source === filter.source}
        className="im-src"
        icon={<SourceIcon source={source} />}
        meta={
          <>
            {left.filter((session) => source === 'all' || session.source === source).length}
            {source === filter.source && <Icon name="check" />}
          </>
        }
        onSelect={() => onChange({ source })}
      >
        {nameOf(source)}
      </MenuItem>
      {source === 'all' && <MenuSeparator />}
    </Fragment>
  ));
}

function HiddenMenu(props: ListToolbarProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const { sessions, internalCount = 0, filter } = props;
  const count = useMemo(() => hiddenCount(sessions, filter), [sessions, filter]);
  return (
    <>
      <Button ref={button} variant="ghost" aria-haspopup="menu" onClick={() => setIsOpen(!isOpen)}>
        {t(texts.hidden, { n: count + internalCount })}
      </Button>
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        align="end"
        label={t(texts.hiddenSessions)}
        className="im-hid"
      >
        <HiddenItems {...props} />
      </Menu>
    </>
  );
}

function HiddenItems({ sessions, internalCount, filter, onChange }: ListToolbarProps) {
  const t = useT();
  const { show, hide } = filter;
  const left = sessions.filter(({ id }) => !hide.has(id));

  function toggle(category: HiddenCategory): void {
    const next = new Set(show);
    if (!next.delete(category)) next.add(category);
    onChange({ show: next });
  }

  return (
    <>
      <MenuSection>{t(texts.notListed)}</MenuSection>
      {HIDDEN_CATEGORIES.map((category) => {
        const n = left.filter((session) => importCategory(session) === category).length;
        const isShown = show.has(category);
        return (
          <MenuItem
            key={category}
            role="menuitemcheckbox"
            aria-checked={isShown}
            aria-disabled={n === 0 || undefined}
            keepOpen
            icon={<input type="checkbox" tabIndex={-1} aria-hidden readOnly checked={isShown} />}
            meta={n}
            onSelect={() => toggle(category)}
          >
            {t(texts[category])}
          </MenuItem>
        );
      })}
      <MenuSeparator />
      <p>
        {t(texts.internal)}
        <span>{internalCount}</span>
      </p>
      <p>
        {t(texts.imported)}
        <span>{sessions.length - left.length}</span>
      </p>
      <MenuSection>{t(texts.checkedAppear)}</MenuSection>
    </>
  );
}
