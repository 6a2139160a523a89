/*
 * Shows and changes whether cloud agents may use a machine, in which folders, and how they treat
 * sensitive paths. What is shown comes from the policy in the props; each change goes out through
 * save as a function that returns only the fields to change. The one state kept here is a custom
 * scope that has been picked but has no folder yet, and it is saved together with its first
 * folder. On a cloud machine only the switch is left. The form for a folder checks the path before
 * it hands it up, and learns from the returned boolean whether it was saved.
 */
import type { MachinePolicy } from '@qd/contracts/machine.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState, type FormEvent } from 'react';
import { useForm } from '#app/typed/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Input, SettingsRow, Switch, useConfirmDialog } from '#kit/ui/index.ts';
import { execScopeTexts } from '../placeTexts.ts';
import { paneTexts as texts } from './paneTexts.ts';
import { ListedItem, PolicyHead, PolicySelect } from './PolicyParts.tsx';
import { rootProblem } from './policyRules.ts';
import type { PolicySectionProps } from './MachineDetail.tsx';

/**
 * Typed by the policy's own modes, so that a mode added there without a text here fails to
 * compile.
 */
const sensitiveModes = {
  confirm: { zh: '每次询问', en: 'Ask each time' },
  deny: { zh: '禁止访问', en: 'Block access' },
  allow: { zh: '允许访问', en: 'Allow access' },
} satisfies Record<NonNullable<MachinePolicy['sensitive_paths_mode']>, TextPair>;

/** Whether agents in the cloud may work on a machine, and where. */
export function AccessSection(props: PolicySectionProps) {
  const { machineId, policy, isEditable, isCloud, notice, save } = props;
  const t = useT();
  const confirm = useConfirmDialog();
  /** The scope waits for its first folder. */
  const [isChoosing, setIsChoosing] = useState(false);
  const { exec_enabled: isOn, exec_scope: scope, exec_roots: roots } = policy;
  // Scope and sensitive paths can be chosen only while access is on. The folders ask for
  // isEditable alone, so they can be changed while it is off.
  const canChoose = isEditable && isOn;

  // Turning on saves at once, turning off waits for the dialog. The switch shows the policy and
  // not the click, so it stays on if the user backs out.
  function turn(on: boolean): void {
    if (on) {
      void save('access', () => ({ exec_enabled: true }));
      return;
    }
    confirm.open({
      title: t(texts.stopTitle),
      desc: t(texts.stopDesc),
      confirmText: t(texts.stop),
      onConfirm: () => void save('access', () => ({ exec_enabled: false })),
    });
  }
  // With no folders, picking 'custom' saves nothing and only opens the folder form. With one
  // folder or more it is saved right away. Picking the scope that is already set just closes a
  // choice that was waiting.
  function chooseScope(next: typeof scope): void {
    const needsFolder = next === 'custom' && roots.length === 0;
    setIsChoosing(needsFolder);
    if (!needsFolder && next !== scope) void save('access', () => ({ exec_scope: next }));
  }
  async function addRoot(root: string): Promise<boolean> {
    // While the scope waits, it goes out in one save with its first folder, so that no custom
    // scope without folders is saved in between. Later folders are added to the exec_roots that
    // save passes in, not to those of this render.
    const isSaved = await save('access', ({ exec_roots }) =>
      isChoosing
        ? { exec_scope: 'custom', exec_roots: [root] }
        : { exec_roots: [...exec_roots, root] },
    );
    // After a failed save the choice stays open, and the folder can be tried again.
    if (isSaved) setIsChoosing(false);
    return isSaved;
  }

  return (
    <>
      <PolicyHead title={texts.access} section="access" notice={notice} />
      <div className="sgroup">
        <SettingsRow title={t(texts.allow)} sub={t(texts.allowDesc)}>
          <Switch label={t(texts.allow)} checked={isOn} disabled={!isEditable} onChange={turn} />
        </SettingsRow>
        {!isCloud && (
          <>
            <PolicySelect
              title={texts.scope}
              value={scope}
              options={execScopeTexts}
              disabled={!canChoose}
              onChange={chooseScope}
            />
            {(isChoosing || scope === 'custom') && (
              <div className="mc-in">
                {isChoosing && (
                  <p className="mc-r mc-none">
                    {t(texts.scopeWaits, { scope: t(execScopeTexts[scope]) })}
                    <span className="sp" />
                    <Button variant="ghost" size="sm" onClick={() => setIsChoosing(false)}>
                      {t(commonWords.cancel)}
                    </Button>
                  </p>
                )}
                <ul>
                  {roots.map((root) => (
                    <ListedItem
                      key={root}
                      name={root}
                      onRemove={
                        isEditable
                          ? () =>
                              save('access', ({ exec_roots }) => ({
                                exec_roots: exec_roots.filter((other) => other !== root),
                              }))
                          : undefined
                      }
                    >
                      <code className="mono">
                        <bdi>{root}</bdi>
                      </code>
                    </ListedItem>
                  ))}
                </ul>
                {isEditable && <AddRoot machineId={machineId} roots={roots} onAdd={addRoot} />}
              </div>
            )}
            <PolicySelect
              title={texts.sensitive}
              sub={texts.sensitiveDesc}
              value={policy.sensitive_paths_mode}
              options={sensitiveModes}
              disabled={!canChoose}
              onChange={(mode) => void save('access', () => ({ sensitive_paths_mode: mode }))}
            />
          </>
        )}
      </div>
      {confirm.element}
    </>
  );
}

/**
 * onAdd resolves to false when the folder wasn't saved.
 */
interface AddRootProps {
  machineId: string;
  roots: readonly string[];
  onAdd: (root: string) => Promise<boolean>;
}

function AddRoot({ machineId, roots, onAdd }: AddRootProps) {
  const t = useT();
  // The key holds the machine id, so the forms of two machines don't share one key.
  const form = useForm(`folder:${machineId}`, { path: '' });
  const [problem, setProblem] = useState<TextPair>();

  async function add(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The trimmed path is what gets checked and saved, so ' ~/a ' is added as '~/a'.
    const root = form.values.path.trim();
    const found = rootProblem(root, roots);
    // Also set when nothing was found, which takes away an earlier message.
    setProblem(found);
    if (!found) await form.save(() => onAdd(root));
  }

  return (
    <form className="mc-add" onSubmit={(event) => void add(event)}>
      <Input
        mono
        aria-label={t(texts.folderPath)}
        placeholder="~/Projects/project-name"
        value={form.values.path}
        invalid={problem !== undefined}
        onChange={({ target }) => {
          // The message was about the old path, so typing removes it. The new one is checked only
          // on the next submit.
          form.change({ path: target.value });
          setProblem(undefined);
        }}
      />
      <Button type="submit" variant="plain" busy={form.isSaving}>
        {t(texts.addFolder)}
      </Button>
      {problem && <small role="alert">{t(problem)}</small>}
    </form>
  );
}
