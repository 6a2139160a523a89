/*
 * Draws the secrets or the variables as rows that can be edited, and keeps none of their data
 * itself. Each edit goes up as a function over the whole list and comes back as new rows. When
 * mounted, the table fixes which row gets the first focus and which rows were there already; the
 * card mounts it anew for each step, so both are decided again there.
 */
import { useState } from 'react';
import { tooCommonNote } from '#app/secrets/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, IconButton, Input, NO_AUTOFILL_PROPS, SecretInput } from '#kit/ui/index.ts';
import { invalidNameRows, missingValueRows } from '../setupRules.ts';
import type { EnvRow } from './envRows.ts';
import { reviewTexts as texts } from './reviewTexts.ts';

export interface EnvRowsTableProps {
  kind: 'secret' | 'variable';
  rows: readonly EnvRow[];
  /**
   * Takes a function rather than a list, because the owner's list also holds rows taken out, which
   * aren't in rows. Sending rows back would lose them.
   */
  onChange: (change: (rows: readonly EnvRow[]) => readonly EnvRow[]) => void;
}

/** Names and values, each pair in a row. */
export function EnvRowsTable({ kind, rows, onChange }: EnvRowsTableProps) {
  const t = useT();
  // Decided once: the focus must not wander while the user fills in the rows.
  const [firstId] = useState(
    () => (missingValueRows(rows)[0] ?? rows.find(({ prefilled }) => prefilled))?.id,
  );
  // A row whose id isn't in here was added while the table stood, and its name field takes the
  // focus. After a change of step it counts as an old row.
  const [firstIds] = useState(() => new Set(rows.map(({ id }) => id)));
  // The rows are looked up in this list by identity, so it must hold the same objects as rows, not
  // copies.
  const invalid = invalidNameRows(rows);
  // Finds the row by id, since its name may be what is changing. Removing goes this way too and
  // only sets isOut.
  const change = ({ id }: EnvRow, fields: Partial<EnvRow>) =>
    onChange((all) => all.map((one) => (one.id === id ? { ...one, ...fields } : one)));
  // Stands after the hooks, which must run on each drawing. The table stays mounted while empty,
  // so the first row added to it still counts as new.
  if (rows.length === 0) return null;
  return (
    <>
      <ul className="er-rows" data-kind={kind}>
        {rows.map((row) => (
          <Row
            key={row.id}
            kind={kind}
            row={row}
            isFirst={row.id === firstId}
            isAdded={!firstIds.has(row.id)}
            isInvalid={invalid.includes(row)}
            onChange={(fields) => change(row, fields)}
            onRemove={() => change(row, { isOut: true })}
          />
        ))}
      </ul>
      {invalid.length > 0 && (
        <p className="ask-err" role="alert">
          {t(texts.badName)}
        </p>
      )}
    </>
  );
}

interface RowProps {
  kind: EnvRowsTableProps['kind'];
  row: EnvRow;
  isFirst: boolean;
  /** The user has just asked for it, and begins with its name. */
  isAdded: boolean;
  /** Its name can't be one. */
  isInvalid: boolean;
  onChange: (change: Partial<EnvRow>) => void;
  onRemove: () => void;
}

/**
 * A stored row keeps its name and can't be removed here, but a new value can be typed to replace
 * the old one. Typing also clears prefilled, as the value is then no longer a mere suggestion.
 */
function Row({ kind, row, isFirst, isAdded, isInvalid, onChange, onRemove }: RowProps) {
  const t = useT();
  // Kept by each row for itself, so showing one secret leaves the others masked, and each starts
  // masked.
  const [isShown, setIsShown] = useState(false);
  const isSecret = kind === 'secret';
  const { key, value, saved, scope } = row;
  return (
    <li>
      <Input
        mono
        {...NO_AUTOFILL_PROPS}
        autoFocus={isAdded}
        aria-label={t(isSecret ? texts.secretName : texts.varName)}
        placeholder={t(commonWords.name)}
        invalid={isInvalid}
        readOnly={saved}
        value={key}
        onChange={({ target }) => onChange({ key: target.value })}
      />
      <span className="er-value">
        {scope === 'workspace' && <Badge title={t(texts.workspaceTip)}>{t(texts.workspace)}</Badge>}
        <SecretInput
          plain={!isSecret || isShown}
          initialText={value}
          noteOn={isSecret ? tooCommonNote : undefined}
          aria-label={t(texts.valueOf, { key })}
          placeholder={t(saved ? texts.savedValue : texts.value)}
          data-review-first={isFirst ? '' : undefined}
          onChange={({ target }) => onChange({ value: target.value, prefilled: false })}
        />
      </span>
      {isSecret && (
        <IconButton
          icon={isShown ? 'eyeoff' : 'eye'}
          label={t(isShown ? texts.hide : texts.show)}
          onClick={() => setIsShown(!isShown)}
        />
      )}
      <IconButton
        icon="trash"
        label={t(texts.removeOf, { key: key.trim() || t(texts.thisRow) })}
        data-tip={t(commonWords.remove)}
        disabled={saved}
        onClick={onRemove}
      />
    </li>
  );
}
