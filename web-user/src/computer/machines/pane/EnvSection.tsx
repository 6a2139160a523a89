import type { TextPair } from '@qd/core/text.ts';
import { useState, type FormEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Input, NO_AUTOFILL_PROPS } from '#kit/ui/index.ts';
import type { PolicySectionProps } from './MachineDetail.tsx';
import { paneTexts as texts } from './paneTexts.ts';
import { ListedItem, PolicyHead } from './PolicyParts.tsx';
import { envProblem } from './policyRules.ts';

/** Variables that tasks get on this machine alone. */
export function EnvSection({ policy, isEditable, notice, save }: PolicySectionProps) {
  const t = useT();
  const variables = Object.entries(policy.env_overrides);

  function remove(name: string): void {
    void save('env', ({ env_overrides: { [name]: _removed, ...others } }) => ({
      env_overrides: others,
    }));
  }

  return (
    <>
      <PolicyHead title={texts.env} section="env" notice={notice} />
      <div className="sgroup mc-in first">
        {variables.length === 0 && !isEditable && <p className="mc-none">{t(texts.noEnv)}</p>}
        <ul>
          {variables.map(([name, value]) => (
            <ListedItem
              key={name}
              name={name}
              onRemove={isEditable ? () => remove(name) : undefined}
            >
              <code className="mono">{name}</code>
              <code className="mono mc-none">{value}</code>
            </ListedItem>
          ))}
        </ul>
        {isEditable && (
          <AddVariable
            known={policy.env_overrides}
            onAdd={({ name, value }) =>
              save('env', ({ env_overrides }) => ({
                env_overrides: { ...env_overrides, [name]: value },
              }))
            }
          />
        )}
      </div>
    </>
  );
}

interface AddVariableProps {
  known: Readonly<Record<string, string>>;
  onAdd: (variable: { name: string; value: string }) => Promise<boolean>;
}

const EMPTY = { name: '', value: '' };

function AddVariable({ known, onAdd }: AddVariableProps) {
  const t = useT();
  const [typed, setTyped] = useState(EMPTY);
  const [problem, setProblem] = useState<TextPair>();

  async function add(event: FormEvent): Promise<void> {
    event.preventDefault();
    const variable = { name: typed.name.trim(), value: typed.value.trim() };
    const found = envProblem(variable, known);
    setProblem(found);
    if (!found && (await onAdd(variable))) setTyped(EMPTY);
  }
  function change(part: Partial<typeof EMPTY>): void {
    setTyped({ ...typed, ...part });
    setProblem(undefined);
  }

  return (
    <form className="mc-add two" onSubmit={(event) => void add(event)}>
      <Input
        mono
        {...NO_AUTOFILL_PROPS}
        aria-label={t(texts.envName)}
        placeholder="PATH"
        value={typed.name}
        invalid={problem !== undefined}
        onChange={({ target }) => change({ name: target.value })}
      />
      <Input
        mono
        {...NO_AUTOFILL_PROPS}
        aria-label={t(texts.envValue)}
        placeholder={t(texts.envValueHint)}
        value={typed.value}
        onChange={({ target }) => change({ value: target.value })}
      />
      <Button type="submit" variant="plain">
        {t(commonWords.add)}
      </Button>
      {problem && <small role="alert">{t(problem)}</small>}
    </form>
  );
}
