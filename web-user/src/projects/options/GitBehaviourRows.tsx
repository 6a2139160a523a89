import { BRAND } from '@qd/brand/brand.ts';
import type { ProjectSource } from '@qd/contracts/project.ts';
import { useT } from '#kit/text/useT.ts';
import { Input, SettingsRow } from '#kit/ui/index.ts';
import { ChoiceDropdown } from './ChoiceDropdown.tsx';
import { projectSettingsTexts as texts } from './settingsTexts.ts';
import type { ProjectSettingsValues } from './settingsValues.ts';

export interface GitBehaviourRowsProps {
  sources: readonly ProjectSource[];
  values: ProjectSettingsValues;
  /** Of the project, if it tells. */
  defaultBranch: string | undefined;
  onChange: (changes: Partial<ProjectSettingsValues>) => void;
  disabled: boolean;
}

/** How the agent branches off, ships its changes, and in whose name. */
export function GitBehaviourRows(props: GitBehaviourRowsProps) {
  const { sources, values, onChange, disabled } = props;
  const t = useT();
  const repo = sources.find(({ kind }) => kind === 'github');
  const defaultBranch = props.defaultBranch || repo?.ref || 'main';
  const branch = values.base.trim() || defaultBranch;
  const email = BRAND.agentEmail;
  const who = values.author === 'agent' ? t(texts.authorAgentWho, { email }) : t(texts.authorMe);

  return (
    <>
      {repo && (
        <>
          <SettingsRow title={t(texts.base)} sub={t(texts.baseSub)} className="po-row">
            <Input
              mono
              aria-label={t(texts.base)}
              placeholder={t(texts.basePh, { branch: defaultBranch })}
              spellCheck={false}
              autoComplete="off"
              disabled={disabled}
              value={values.base}
              onChange={({ target }) => onChange({ base: target.value })}
            />
          </SettingsRow>
          <SettingsRow title={t(texts.ship)} sub={t(texts.shipSub)} className="po-row">
            <ChoiceDropdown
              label={t(texts.ship)}
              value={values.ship}
              options={[
                { value: 'pr', title: t(texts.shipPr), sub: t(texts.shipPrSub, { branch }) },
                { value: 'push', title: t(texts.shipPush), sub: t(texts.shipPushSub) },
                { value: 'custom', title: t(texts.shipCustom), sub: t(texts.shipCustomSub) },
              ]}
              onChange={(ship) => onChange({ ship })}
              disabled={disabled}
            />
          </SettingsRow>
          {values.ship === 'custom' && (
            <SettingsRow title={t(texts.promptLabel)} wide>
              <textarea
                className="qd-input mono po-prompt"
                rows={3}
                aria-label={t(texts.promptLabel)}
                placeholder={t(texts.promptPh)}
                spellCheck={false}
                disabled={disabled}
                value={values.prompt}
                onChange={({ target }) => onChange({ prompt: target.value })}
              />
            </SettingsRow>
          )}
        </>
      )}
      <SettingsRow title={t(texts.author)} sub={t(texts.authorSub, { who })} className="po-row">
        <ChoiceDropdown
          label={t(texts.author)}
          value={values.author}
          options={[
            {
              value: 'agent',
              title: t(texts.authorAgent),
              sub: t(texts.authorAgentSub, { email }),
            },
            { value: 'me', title: t(texts.authorMe), sub: t(texts.authorMeSub) },
          ]}
          onChange={(author) => onChange({ author })}
          disabled={disabled}
        />
      </SettingsRow>
    </>
  );
}
