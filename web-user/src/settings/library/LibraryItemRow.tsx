import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Badge, Icon, IconButton, SettingsRow, Switch } from '#kit/ui/index.ts';
import type { LibraryRow } from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';

export interface LibraryItemRowProps {
  row: LibraryRow;
  /** Where the switch counts. */
  scope: string;
  /** The item can be switched on its own device alone. */
  locked: boolean;
  /** Settles when the change is saved or refused. */
  onToggle: (enabled: boolean) => Promise<void>;
  onManage: () => void;
}

export function LibraryItemRow({ row, scope, locked, onToggle, onManage }: LibraryItemRowProps) {
  const { id, icon, name, desc, meta, enabled, shared, cloud } = row;
  const t = useT();
  const [wanted, setWanted] = useState<boolean>();
  const isBusy = wanted !== undefined;

  async function toggle(checked: boolean): Promise<void> {
    setWanted(checked);
    await onToggle(checked);
    setWanted(undefined);
  }

  return (
    <SettingsRow
      testId={`wl-item-${id}`}
      className="lb-row"
      icon={<Icon name={icon} size={18} />}
      title={
        <>
          <button type="button" onClick={onManage}>
            {name}
          </button>
          <ScopeTag shared={shared} />
        </>
      }
      sub={
        <>
          {desc && <span className="lb-desc">{desc}</span>}
          {meta.length > 0 && <span>{meta.join(' · ')}</span>}
        </>
      }
    >
      <span data-tip={locked ? t(texts.locked) : undefined}>
        <Switch
          label={t(texts.enable, { name, scope })}
          // The host asks the user before something is switched on here, so that waits for the answer.
          checked={cloud ? (wanted ?? enabled) : enabled}
          disabled={isBusy || locked}
          onChange={(checked) => void toggle(checked)}
        />
      </span>
      <IconButton icon="sliders" label={t(texts.manage, { name })} onClick={onManage} />
    </SettingsRow>
  );
}

export function ScopeTag({ shared }: { shared: boolean }) {
  const t = useT();
  return <Badge>{t(shared ? texts.cloudShared : texts.deviceOnly)}</Badge>;
}
