/*
 * Lists the environment variables set for one machine and lets them be added or removed where the
 * policy is editable. Both changes go through save and send the whole set of variables, built from
 * the policy that save passes in. The form checks a trimmed name and value against the known
 * variables first, and calls up to the section only when no problem is found.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useState, type FormEvent } from 'react';
import { useForm } from '#app/typed/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Input, NO_AUTOFILL_PROPS } from '#kit/ui/index.ts';
import type { PolicySectionProps } from './MachineDetail.tsx';
import { paneTexts as texts } from './paneTexts.ts';
import { ListedItem, PolicyHead } from './PolicyParts.tsx';
import { envProblem } from './policyRules.ts';

/** Variables that tasks get on this machine alone. */
export function EnvSection(props: PolicySectionProps) {
  const { machineId, policy, isEditable, notice, save } = props;
  const t = useT();
  // Read from the policy on each render, so the list changes only once the policy does.
  const variables = Object.entries(policy.env_overrides);

  // Takes the name out by destructuring and sends what is left: removing PATH from { PATH: '/bin',
  // LANG: 'C' } saves { LANG: 'C' }. The policy's own object isn't changed.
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
            machineId={machineId}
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

/**
 * The variables already set go to the check of a new one. onAdd gets name and value trimmed, and
 * resolves to false when they weren't saved.
 */
interface AddVariableProps {
  machineId: string;
  known: Readonly<Record<string, string>>;
  onAdd: (variable: { name: string; value: string }) => Promise<boolean>;
}

/**
 * The form's starting values, and also the type of what change() accepts.
 */
const EMPTY = { name: '', value: '' };

function AddVariable({ machineId, known, onAdd }: AddVariableProps) {
  const t = useT();
  // Some begin with a secret, and are told of its own place.
  const form = useForm(`variable:${machineId}`, EMPTY, { secrets: ['value'] });
  const [problem, setProblem] = useState<TextPair>();

  async function add(event: FormEvent): Promise<void> {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    const { name, value } = form.values;
    // Spaces around the value are lost too: ' a b ' is saved as 'a b'. The inputs keep what was
    // typed.
    const variable = { name: name.trim(), value: value.trim() };
    const found = envProblem(variable, known);
    setProblem(found);
    // Nothing is sent while there is a problem, and the typed values stay for correction.
    if (!found) await form.save(() => onAdd(variable));
  }
  // Both inputs go through here, since the problem may lie in the name or the value: a change to
  // either removes the message until the next submit.
  function change(part: Partial<typeof EMPTY>): void {
    form.change(part);
    setProblem(undefined);
  }

  return (
    <form className="mc-add two" onSubmit={(event) => void add(event)}>
      <Input
        mono
        {...NO_AUTOFILL_PROPS}
        aria-label={t(texts.envName)}
        placeholder="PATH"
        value={form.values.name}
        invalid={problem !== undefined}
        onChange={({ target }) => change({ name: target.value })}
      />
      <Input
        mono
        {...NO_AUTOFILL_PROPS}
        aria-label={t(texts.envValue)}
        placeholder={t(texts.envValueHint)}
        value={form.values.value}
        onChange={({ target }) => change({ value: target.value })}
      />
      <Button type="submit" variant="plain" busy={form.isSaving}>
        {t(commonWords.add)}
      </Button>
      {problem && <small role="alert">{t(problem)}</small>}
    </form>
  );
}
