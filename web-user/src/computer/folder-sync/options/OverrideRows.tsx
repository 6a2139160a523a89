/*
 * Draws one group of the list of projects and chats: a header row with a fold button and a mode
 * select, then, while open, a row for each chat. It holds no state: folding goes up through
 * onFold, and a chosen mode through onSave with a target that names either the project or the
 * chat. The selects read their values from ownModes, so a choice shows once the parent passes new
 * modes. A group without a project has a note in place of the header, and so no fold button.
 */
import type { SyncMode, SyncTarget } from '@qd/contracts/sync.ts';
import { useT } from '#kit/text/useT.ts';
import { Chevron, classNames, Icon, IconButton, Select } from '#kit/ui/index.ts';
import type { OverrideGroup, OwnModes } from './overrideGroups.ts';
import { overrideTexts as texts } from './overrideTexts.ts';
import { modeNameTexts } from './syncModes.ts';

export interface OverrideRowsProps {
  group: OverrideGroup;
  ownModes: OwnModes;
  /**
   * Named in the follow option of the project row. Chat rows name the group's effectiveMode
   * instead, since a chat follows its project first: with a default of auto and a project set to
   * manual, its chats offer to follow manual.
   */
  customDefault: SyncMode;
  isDisabled: boolean;
  /**
   * Gets the state that is wanted next, not the present one: the button passes !isOpen.
   */
  onFold: (projectId: string, isOpen: boolean) => void;
  /**
   * The rows drop the promise with void, so whoever passes this has to deal with failures itself.
   */
  onSave: (mode: ScopeMode, target: SyncTarget) => Promise<void>;
}

/**
 * 'inherit' means no mode of its own. It is also what a select shows for an id that ownModes
 * doesn't hold.
 */
type ScopeMode = SyncMode | 'inherit';

/** A project and, while it is open, its chats. */
export function OverrideRows(props: OverrideRowsProps) {
  const { group, ownModes, customDefault, isDisabled, onFold, onSave } = props;
  // chatCount and ownCount cover all chats of the project, while chats holds those that pass the
  // filter, so the header can say 2 above a single row.
  const { project, isOpen, chats, chatCount, ownCount, effectiveMode } = group;
  const t = useT();
  const name = project?.name ?? '';
  return (
    <section className="so-group">
      {project ? (
        <div className="so-row">
          <IconButton
            size="sm"
            icon={<Chevron dir="right" open={isOpen} />}
            label={t(isOpen ? texts.fold : texts.unfold, { name })}
            data-tip={t(isOpen ? texts.foldTip : texts.unfoldTip)}
            aria-expanded={isOpen}
            onClick={() => onFold(project.id, !isOpen)}
          />
          <Icon name="cloud" />
          <span className="tx">
            <b className="cut">{name}</b>
            <small>
              {t(texts.chatCount, { n: chatCount })}
              {ownCount > 0 && t(texts.ownCount, { n: ownCount })}
            </small>
          </span>
          <ScopeModeSelect
            label={t(texts.projectMode, { name })}
            value={ownModes.project.get(project.id) ?? 'inherit'}
            inheritLabel={t(texts.followDefault, { mode: t(modeNameTexts[customDefault]) })}
            disabled={isDisabled}
            onChange={(mode) => void onSave(mode, { project_id: project.id })}
          />
        </div>
      ) : (
        <small className="so-none">{t(texts.noProject)}</small>
      )}
      {isOpen && chats.length === 0 && <p className="so-none">{t(texts.noChats)}</p>}
      {isOpen &&
        chats.map(({ id, title }) => (
          <div key={id} className="so-row so-chat">
            <span className="tx cut">{title}</span>
            <ScopeModeSelect
              label={t(texts.chatMode, { name: title })}
              value={ownModes.session.get(id) ?? 'inherit'}
              inheritLabel={t(texts.followProject, { mode: t(modeNameTexts[effectiveMode]) })}
              disabled={isDisabled}
              onChange={(mode) => void onSave(mode, { session_id: id })}
            />
          </div>
        ))}
    </section>
  );
}

interface ScopeModeSelectProps {
  label: string;
  value: ScopeMode;
  /** What following means here. */
  inheritLabel: string;
  disabled: boolean;
  onChange: (mode: ScopeMode) => void;
}

function ScopeModeSelect({ label, value, inheritLabel, disabled, onChange }: ScopeModeSelectProps) {
  const t = useT();
  return (
    <Select
      className={classNames('so-mode', value !== 'inherit' && 'is-set')}
      aria-label={label}
      value={value}
      disabled={disabled}
      onChange={onChange}
      options={[
        { value: 'inherit', label: inheritLabel },
        { value: 'auto', label: t(modeNameTexts.auto) },
        { value: 'manual', label: t(modeNameTexts.manual) },
      ]}
    />
  );
}
