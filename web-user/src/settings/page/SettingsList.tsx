import { useState } from 'react';
import { Link } from 'react-router';
import { inertProps } from '#app/frame/index.ts';
import { useSettingsHost } from '#app/settings-bridge/index.ts';
import { useSettingsBack, useShellActions } from '#app/shell/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, SearchInput } from '#kit/ui/index.ts';
import { paneFace } from './paneFaces.ts';
import { searchSettingsNav, SETTINGS_GROUPS, type SettingsNavItem } from './settingsNav.ts';
import { settingsPageTexts as texts } from './settingsPageTexts.ts';
import { LIST_BELOW } from './useListBelow.ts';

export interface SettingsListProps {
  items: readonly SettingsNavItem[];
  /** The pane that stands beside the list. */
  activeId: string | undefined;
  isNarrow: boolean;
  /** A pane lies over it. */
  isCovered: boolean;
}

/** The panes by their names, group by group. */
export function SettingsList({ items, activeId, isNarrow, isCovered }: SettingsListProps) {
  const t = useT();
  const { settingsWeb } = useShellActions();
  const { workspace } = useSettingsHost().me;
  const [search, setSearch] = useState('');
  const found = searchSettingsNav(items, search);

  return (
    <nav className="st-nav" aria-label={t(texts.categories)} {...inertProps(isCovered)}>
      {settingsWeb && <WayBack />}
      <SearchInput
        framed
        label={t(texts.search)}
        placeholder={t(commonWords.search)}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      {found.length === 0 && <p className="st-none">{t(texts.noMatch)}</p>}
      {SETTINGS_GROUPS.map(({ id: group, label }) => {
        const members = found.filter((item) => item.group === group);
        if (members.length === 0) return null;
        return (
          <div key={group} role="group" aria-label={t(label)}>
            <div className="st-g" aria-hidden>
              {t(label)}
              {group === 'workspace' && workspace.name && <small>{workspace.name}</small>}
            </div>
            {members.map(({ id, label: name }) => (
              <Link
                key={id}
                className="st-it"
                to={`/settings/${encodeURIComponent(id)}`}
                // The way back out of the settings stays one step long.
                replace={settingsWeb}
                state={isNarrow ? LIST_BELOW : undefined}
                aria-current={id === activeId ? 'page' : undefined}
                data-tab={id}
              >
                <Icon name={paneFace(id).icon} />
                <span>{name}</span>
                {isNarrow && <Icon name="chev-right" />}
              </Link>
            ))}
          </div>
        );
      })}
    </nav>
  );
}

/** Leads back to the work, and tells what waits there. */
function WayBack() {
  const t = useT();
  const { exitSettings } = useShellActions();
  const { kind, count, label } = useSettingsBack();
  return (
    <div className="st-hd">
      <button
        type="button"
        className="st-back"
        aria-label={label}
        data-tip={label}
        onClick={exitSettings}
      >
        <Icon name="arrow-left" size={17} />
        {kind && (
          <span className="st-back-n" data-kind={kind}>
            {count}
          </span>
        )}
      </button>
      <b>{t(texts.title)}</b>
    </div>
  );
}
