import type { SecretMeta } from '@qd/contracts/secret.ts';
import { useMemo, useRef, useState } from 'react';
import { isSecret, listSecrets, secretKindTexts, type SecretScope } from '#app/secrets/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useTyped } from '#app/typed/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  Dialog,
  DialogActions,
  errorMessage,
  SecretInput,
  type SecretField,
} from '#kit/ui/index.ts';
import { isSensitive, notePaste, parseEnvPaste } from './envPaste.ts';
import { saveSecret } from './saveSecret.ts';
import { secretsTexts as texts } from './secretsTexts.ts';

export interface BulkSecretsDialogProps {
  scope: SecretScope;
  /** What the group had when it was last loaded. */
  existing: readonly SecretMeta[];
  /** Some values are stored by now, or all. */
  onTried: () => Promise<void>;
  onClose: () => void;
  /** Nothing is left to mend. */
  onDone: (savedCount: number) => void;
}

interface RunResult {
  savedCount: number;
  failures: { name: string; reason: string }[];
}

const PLACEHOLDER = 'API_BASE_URL=https://…\nSENTRY_DSN=…';

/** Writes the lines of a `.env` file. Those that can't be saved stay, to be mended. */
export function BulkSecretsDialog(props: BulkSecretsDialogProps) {
  const { scope, onTried, onClose, onDone } = props;
  const t = useT();
  const { call } = useSettingsEnv();
  const field = useRef<SecretField>(null);
  const [pasted = '', setPasted] = useTyped<string>(`page:secrets:${scope.scope_id}`);
  const { rows, issues } = useMemo(() => parseEnvPaste(pasted), [pasted]);
  const [result, setResult] = useState<RunResult>();
  const [isRunning, setIsRunning] = useState(false);

  async function run(): Promise<void> {
    const left: { line: number; raw: string }[] = [...issues];
    const failures: RunResult['failures'] = [];
    setIsRunning(true);
    setResult(undefined);
    // Another window may have added some.
    const existing = await listSecrets(call, scope).catch(() => props.existing);

    for (const { name, value, line, raw } of rows) {
      const known = existing.find((secret) => secret.name === name);
      const sensitive = known ? isSecret(known) : isSensitive({ name, value });
      try {
        await saveSecret(call, { scope, name, value, sensitive, existing: known });
      } catch (error) {
        failures.push({ name, reason: errorMessage(error) });
        left.push({ line, raw });
      }
    }

    const savedCount = rows.length - failures.length;
    const lines = left.toSorted((a, b) => a.line - b.line).map(({ raw }) => raw);
    field.current?.write(lines.join('\n'));
    setPasted(lines.join('\n') || undefined);
    // After failures too: only the answers may have been lost.
    if (rows.length > 0) await onTried();
    setIsRunning(false);
    if (left.length === 0) {
      onDone(savedCount);
      return;
    }
    setResult({ savedCount, failures });
  }

  return (
    <Dialog
      title={t(texts.bulkAdd)}
      desc={t(texts.bulkDesc)}
      width={560}
      height={480}
      closable
      form={{
        isChanged: pasted !== '',
        isSaving: isRunning,
        discard: () => setPasted(undefined),
      }}
      onClose={onClose}
      footer={
        <DialogActions cancelText={result && t(commonWords.close)} onCancel={onClose}>
          <Button
            variant="primary"
            busy={isRunning}
            disabled={rows.length + issues.length === 0}
            onClick={() => void run()}
          >
            {t(commonWords.add)}
          </Button>
        </DialogActions>
      }
    >
      <SecretInput
        ref={field}
        initialText={pasted}
        className="sv-paste"
        aria-label={t(secretKindTexts.variable)}
        placeholder={PLACEHOLDER}
        rows={8}
        noteOn={notePaste}
        readOnly={isRunning}
        onChange={({ target }) => {
          setPasted(target.value);
          setResult(undefined);
        }}
      />
      <p className="sv-note">{t(texts.bulkNote)}</p>
      {result && result.savedCount + result.failures.length > 0 && (
        <Banner tone={result.failures.length > 0 ? 'danger' : 'success'}>
          <div>{t(texts.added, { n: result.savedCount })}</div>
          {result.failures.map(({ name, reason }) => (
            <div key={name}>{t(texts.saveFailed, { name, reason })}</div>
          ))}
        </Banner>
      )}
      {result && issues.length > 0 && (
        <Banner tone="warning">
          {issues.map(({ line, reason }) => (
            <div key={line}>{t(texts.lineIssue, { line, reason })}</div>
          ))}
        </Banner>
      )}
    </Dialog>
  );
}
