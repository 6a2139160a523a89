import { useId, useState, type FormEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, Field, Input } from '#kit/ui/index.ts';
import { uiErrorText } from './services/errorText.ts';

interface Message {
  error?: string;
  /** Nothing went wrong, but this is to be known. */
  hint?: string;
}

export interface NameDialogProps {
  title: string;
  /** The name that it has now. */
  name: string;
  /** For the ear, where “Name” says too little. */
  inputLabel?: string;
  maxLength?: number;
  hint?: string;
  /** What is wrong with a name, in words. An empty one is never saved. */
  problemOf?: (name: string) => string | undefined;
  /** Blanks around it make no other name to save. Without it, saving such a name only closes. */
  needsChange?: boolean;
  /** Closes the dialog when it resolves. */
  save: (name: string) => Promise<void>;
  /** How a failed save shows below the field. */
  failureOf?: (error: unknown) => Message;
  onClose: () => void;
}

/** Gives something another name. It stays while the service hasn't answered. */
export function NameDialog(props: NameDialogProps) {
  const { title, name, inputLabel, maxLength, hint, needsChange, save, onClose } = props;
  const { problemOf, failureOf = (error) => ({ error: uiErrorText(error) }) } = props;
  const t = useT();
  const formId = useId();
  // Until then, it follows a name that is given elsewhere.
  const [typed = name, setTyped] = useState<string>();
  const [failure, setFailure] = useState<{ error: unknown }>();
  const [isSaving, setIsSaving] = useState(false);
  const next = typed.trim();
  const problem = problemOf?.(next);
  const isChanged = (needsChange ? next : typed) !== name;
  const canSave = next !== '' && !problem && isChanged;
  const message = problem ? { error: problem } : failure && failureOf(failure.error);

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!canSave || isSaving) return;
    setFailure(undefined);
    setIsSaving(true);
    try {
      if (next !== name) await save(next);
      onClose();
    } catch (error) {
      setFailure({ error });
      setIsSaving(false);
    }
  }

  const close = () => {
    if (!isSaving) onClose();
  };
  return (
    <Dialog
      title={title}
      width={480}
      closable
      onClose={close}
      footer={
        <DialogActions isBusy={isSaving} onCancel={close}>
          <Button type="submit" form={formId} variant="primary" busy={isSaving} disabled={!canSave}>
            {t(commonWords.save)}
          </Button>
        </DialogActions>
      }
    >
      <form id={formId} onSubmit={(event) => void submit(event)}>
        <Field label={t(commonWords.name)} hint={hint} {...message}>
          <Input
            aria-label={inputLabel}
            autoComplete="off"
            maxLength={maxLength}
            value={typed}
            readOnly={isSaving}
            onFocus={({ target }) => target.select()}
            onChange={({ target }) => {
              setTyped(target.value);
              setFailure(undefined);
            }}
          />
        </Field>
      </form>
    </Dialog>
  );
}
