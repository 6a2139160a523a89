import { useId, type ReactNode } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Field, Icon, Input } from '#kit/ui/index.ts';
import { DEFAULT_NAME, NAME_MAX_LENGTH, projectSlug } from './newRepo.ts';
import { EMPTY, fallbackTemplates, templateChoices, templateIcon } from './templates.ts';
import { cloudTexts, createTexts } from './texts.ts';
import type { NewProjectForm } from './useNewProjectForm.ts';

export interface NewProjectFieldsProps {
  form: NewProjectForm;
  /** A copy of the project can be kept on this computer. */
  canSync: boolean;
  onEnter: () => void;
}

/** What a project that begins anew is called, and what it begins with. */
export function NewProjectFields({ form, canSync, onEnter }: NewProjectFieldsProps) {
  const t = useT();
  const { name, repo, wantsRepo, wantsCopy, change } = form;
  return (
    <>
      <Field label={t(createTexts.projectName)}>
        <Input
          value={name}
          placeholder={DEFAULT_NAME}
          maxLength={NAME_MAX_LENGTH}
          autoComplete="off"
          spellCheck={false}
          onChange={({ target }) => change({ name: target.value })}
          onKeyDown={({ key, nativeEvent }) => {
            if (key === 'Enter' && !isComposing(nativeEvent)) onEnter();
          }}
        />
      </Field>
      <div className="qd-fld">
        <span className="qd-fld__label">{t(cloudTexts.startFrom)}</span>
        <Templates {...form} />
      </div>
      <div className="qd-fld">
        <span className="qd-fld__label">{t(cloudTexts.also)}</span>
        <Option
          label={t(cloudTexts.createPrivateRepo)}
          sub={repo ?? t(cloudTexts.connectGithubFirst)}
          isOn={repo !== undefined && wantsRepo}
          disabled={repo === undefined}
          onChange={(isOn) => change({ wantsRepo: isOn })}
        />
        {canSync && (
          <Option
            label={t(cloudTexts.syncCopy)}
            sub={`~/Projects/${projectSlug(name) || DEFAULT_NAME}`}
            isOn={wantsCopy}
            onChange={(isOn) => change({ wantsCopy: isOn })}
          />
        )}
      </div>
    </>
  );
}

function Templates({ templates, template: chosen, change }: NewProjectForm) {
  const t = useT();
  const group = useId();
  const choices = templates ? templateChoices(templates, t) : fallbackTemplates(t);
  return (
    <div role="radiogroup" aria-label={t(cloudTexts.tplGroup)} className="np-t">
      {choices.map(({ id, name, sub }) => {
        const isSoon = !templates && id !== EMPTY;
        return (
          <label key={id} data-tip={isSoon ? t(cloudTexts.tplSoon) : sub}>
            <input
              type="radio"
              className="sr-only"
              name={group}
              checked={id === chosen}
              disabled={isSoon}
              onChange={() => change({ template: id })}
            />
            <Icon name={templateIcon(id)} />
            <span>{name}</span>
          </label>
        );
      })}
      {!templates && <span className="sr-only">{t(cloudTexts.tplSoonOnlyEmpty)}</span>}
    </div>
  );
}

interface OptionProps {
  label: ReactNode;
  sub: ReactNode;
  isOn: boolean;
  disabled?: boolean;
  onChange: (isOn: boolean) => void;
}

function Option({ label, sub, isOn, disabled, onChange }: OptionProps) {
  return (
    <label className="np-o">
      <input
        type="checkbox"
        checked={isOn}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
      />
      <span>
        {label}
        <small>{sub}</small>
      </span>
    </label>
  );
}
