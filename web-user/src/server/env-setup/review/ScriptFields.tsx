/*
 * Shows the setup script and the start command, each as a single line with a pencil or as an open
 * editor. The parent holds the texts and says which script is open, so at most one is; the fields
 * only report edits and the wish to open or close. What they look after themselves is the focus,
 * which would be lost whenever line and editor replace each other.
 */
import { useEffect, useId, useRef } from 'react';
import { markUnseen } from '#kit/text/unseen.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton, isFocusLost } from '#kit/ui/index.ts';
import type { EnvReviewForm } from './envRows.ts';
import { reviewTexts as texts } from './reviewTexts.ts';

/**
 * Each name is also a key of the form and of the texts, so the three must agree.
 */
export type ScriptName = 'setup' | 'start';

export interface ScriptFieldsProps {
  form: Pick<EnvReviewForm, ScriptName>;
  /** The script that is open for editing. */
  edited: ScriptName | undefined;
  onEdit: (name: ScriptName | undefined) => void;
  onChange: (change: Partial<Record<ScriptName, string>>) => void;
}

/** The scripts of an environment, each in one line until the user edits it. */
export function ScriptFields({ form, edited, onEdit, onChange }: ScriptFieldsProps) {
  return (['setup', 'start'] as const).map((name) => (
    <ScriptField
      key={name}
      name={name}
      value={form[name]}
      isEdited={edited === name}
      onEdit={(isEdited) => onEdit(isEdited ? name : undefined)}
      onChange={(value) => onChange({ [name]: value })}
    />
  ));
}

interface ScriptFieldProps {
  name: ScriptName;
  value: string;
  isEdited: boolean;
  onEdit: (isEdited: boolean) => void;
  onChange: (value: string) => void;
}

function ScriptField({ name, value, isEdited, onEdit, onChange }: ScriptFieldProps) {
  const t = useT();
  const labelId = useId();
  const field = useRef<HTMLTextAreaElement>(null);
  const pencil = useRef<HTMLButtonElement>(null);
  // Starts as false, so that the pencils don't take the focus when the fields first appear.
  const wasEdited = useRef(false);
  const label = t(texts[name]);

  // The focus goes into the editor, and back to where that was opened.
  useEffect(() => {
    // The pencil gets the focus only if closing the editor has left it nowhere. Once the user has
    // moved on to another control, it stays there.
    if (isEdited) field.current?.focus();
    else if (wasEdited.current && isFocusLost()) pencil.current?.focus({ preventScroll: true });
    // Set after the check, which needs the state of the drawing before.
    wasEdited.current = isEdited;
  }, [isEdited]);

  if (isEdited) {
    return (
      <div className="er-script">
        <header>
          <span id={labelId}>{label}</span>
          <IconButton
            icon="check"
            size="sm"
            label={t(texts.doneEditing)}
            onClick={() => onEdit(false)}
          />
        </header>
        <textarea
          ref={field}
          className="qd-input mono"
          rows={name === 'setup' ? 6 : 2}
          spellCheck={false}
          aria-labelledby={labelId}
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
      </div>
    );
  }
  // Joins the lines for display only: “npm ci”, an empty line and “  npm run build” become “npm ci
  // npm run build”. A script of nothing but blanks becomes empty and shows as not set. The title
  // has the script with its line breaks.
  const line = value.trim().replaceAll(/\s*\n\s*/g, ' ');
  return (
    <div className="er-script is-rest">
      <span>{label}</span>
      {line ? (
        <code className="cut" title={markUnseen(value)}>
          {markUnseen(line)}
        </code>
      ) : (
        <small>{t(texts.notSet)}</small>
      )}
      <IconButton
        ref={pencil}
        icon="edit"
        size="sm"
        label={t(texts.editOf, { label })}
        onClick={() => onEdit(true)}
      />
    </div>
  );
}
