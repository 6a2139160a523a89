/*
 * Draws the table of shortcuts as one labelled section for each group and one row for each
 * shortcut. `os` and `web` go unchanged from the list into its rows, where they decide which keys
 * and which note a row shows.
 */
import { useId } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { InfoTip } from '#kit/ui/index.ts';
import { KeyCaps } from './KeyCaps.tsx';
import {
  groupedShortcuts,
  shortcutKeyLabels,
  shortcutNote,
  type KeyEnv,
} from './shortcutLabels.ts';
import type { ShortcutDef } from './shortcutTable.ts';
import { shortcutTexts } from './shortcutTexts.ts';
import './shortcuts.css';

/** All shortcuts by group, with the keys that work here. */
export function ShortcutList({ os, web }: KeyEnv) {
  const t = useT();
  // Two lists may be on the page at once, in the help and in the settings. This prefix keeps their
  // heading ids apart, so `aria-labelledby` finds the heading of its own list.
  const id = useId();
  return groupedShortcuts().map(({ group, rows }) => (
    <section key={group.id} className="kb-sec" aria-labelledby={id + group.id}>
      <h3 id={id + group.id}>{t(group)}</h3>
      <ul>
        {rows.map((row) => (
          <ShortcutRow key={row.id} row={row} env={{ os, web }} />
        ))}
      </ul>
    </section>
  ));
}

function ShortcutRow({ row, env }: { row: ShortcutDef; env: KeyEnv }) {
  const t = useT();
  // May be empty, and then the row says that the shortcut is unassigned.
  const keys = shortcutKeyLabels(row, env, t);
  const note = shortcutNote(row, env, t);
  return (
    <li className="kb-row">
      <span>{t(row)}</span>
      {note && <InfoTip label={t(commonWords.details)}>{note}</InfoTip>}
      <span className="sp" />
      {keys.length > 0 ? (
        <span className="kb-combos">
          {keys.map((label) => (
            <KeyCaps key={label} label={label} />
          ))}
        </span>
      ) : (
        <small>{t(shortcutTexts.unassigned)}</small>
      )}
    </li>
  );
}
