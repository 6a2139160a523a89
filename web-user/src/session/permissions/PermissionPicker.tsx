import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import { useRef, useState } from 'react';
import { permissionModeTexts } from '#app/permissionModeTexts.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  classNames,
  disabledClickProps,
  Icon,
  Menu,
  MenuItem,
  type IconName,
} from '#kit/ui/index.ts';
import { DocsLink } from './DocsLink.tsx';
import { FullAccessRiskDialog } from './FullAccessRiskDialog.tsx';
import { clampPermissionMode } from './permissionModes.ts';
import './permissions.css';
import { permissionPickerTexts as texts } from './permissionTexts.ts';

const MODE_ICONS: Record<PermissionMode, IconName> = {
  ask: 'hand',
  auto: 'shield',
  full: 'warnline',
};

export interface PermissionPickerProps {
  value: PermissionMode;
  /** Also told when the user chooses the current mode again. Absent where it never changes. */
  onChange?: (mode: PermissionMode) => void;
  readOnly?: boolean;
  /** Tells why. */
  readOnlyHint?: string;
  /** Full access shows as a warning. */
  fullWarn?: boolean;
  /** The highest mode that the machine allows. */
  cap?: PermissionMode;
  /** What runs in the cloud has full access by default, so nobody is asked twice. */
  cloud?: boolean;
}

/** What the agent may do without asking, and the menu to change it. */
export function PermissionPicker({
  value,
  onChange,
  readOnly = false,
  readOnlyHint,
  fullWarn = true,
  cap,
  cloud = false,
}: PermissionPickerProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [isAsking, setIsAsking] = useState(false);
  const name = t(permissionModeTexts[value].name);

  function choose(mode: PermissionMode): void {
    if (mode === 'full' && value !== 'full' && !cloud) setIsAsking(true);
    else onChange?.(mode);
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        className={classNames('qd-chip', 'perm', value === 'full' && fullWarn && 'warn')}
        aria-label={t(texts.button, { mode: name })}
        aria-haspopup="menu"
        data-kb-open="perm"
        data-tip={readOnly ? readOnlyHint : undefined}
        {...disabledClickProps(readOnly, () => setIsOpen(!isOpen))}
      >
        <Icon name={MODE_ICONS[value]} />
        <span>{name}</span>
        {onChange && <Icon name="chev-down" size={12} />}
      </button>
      <Menu
        open={isOpen && !readOnly}
        onClose={() => setIsOpen(false)}
        anchor={button}
        side="up"
        label={t(texts.menu)}
        className="perm-menu"
        autoFocus
        header={<MenuHead />}
      >
        {PERMISSION_MODES.map((mode) => (
          <ModeItem
            key={mode}
            mode={mode}
            isCurrent={mode === value}
            cap={cap}
            isCloud={cloud}
            onChoose={() => choose(mode)}
          />
        ))}
      </Menu>
      {isAsking && (
        <FullAccessRiskDialog
          onCancel={() => setIsAsking(false)}
          onConfirm={() => {
            setIsAsking(false);
            onChange?.('full');
          }}
        />
      )}
    </>
  );
}

function MenuHead() {
  const t = useT();
  return (
    <div className="qd-menu-sec qd-menu-title perm-head">
      <span>{t(texts.question)}</span>
      <DocsLink />
    </div>
  );
}

interface ModeItemProps {
  mode: PermissionMode;
  isCurrent: boolean;
  cap: PermissionMode | undefined;
  isCloud: boolean;
  onChoose: () => void;
}

function ModeItem({ mode, isCurrent, cap, isCloud, onChoose }: ModeItemProps) {
  const t = useT();
  const { name, hint, deviceHint = hint } = permissionModeTexts[mode];
  const allowed = clampPermissionMode(mode, cap);
  const isAbove = allowed !== mode;
  return (
    <MenuItem
      role="menuitemradio"
      aria-checked={isCurrent}
      aria-disabled={isAbove || undefined}
      data-tip={
        isAbove ? t(texts.aboveLimitTip, { mode: t(permissionModeTexts[allowed].name) }) : undefined
      }
      className={mode === 'full' ? 'perm-full' : undefined}
      icon={<Icon name={MODE_ICONS[mode]} />}
      meta={isCurrent ? <Icon name="check" /> : undefined}
      onSelect={onChoose}
    >
      {t(name)}
      {isCloud && mode === 'full' && <Badge>{t(texts.cloudDefault)}</Badge>}
      <small>{t(isAbove ? texts.aboveLimit : isCloud ? hint : deviceHint)}</small>
    </MenuItem>
  );
}
