import type { CommandBus } from '@qd/core/commands/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { hasSettingsPane, useSettingsPanes } from '#app/settings-bridge/index.ts';

/** A kind of model source that the user can add. */
export type AddedSource = 'sub' | 'key';

export interface ModelSettingsLinks {
  /** Unset where the settings have no such pane. */
  openSettings?: (anchor?: string) => void;
  addSource?: (kind: AddedSource) => void;
}

export interface ModelSettingsOptions {
  /** The user turns to something else than the picker. */
  onLeave: () => void;
  /** There is a new source of that kind to choose from. */
  onAdded: (kind: AddedSource) => void;
}

/** The ways from a model picker to where the user manages their model sources. */
export function useModelSettings({ onLeave, onAdded }: ModelSettingsOptions): ModelSettingsLinks {
  const { bus, account } = useAppServices();
  const canOpen = hasSettingsPane(useSettingsPanes(), 'account');
  const canAdd = bus.has('settings.addModelSource');

  function openSettings(anchor?: string): void {
    onLeave();
    openAccountSettings(bus, anchor);
  }

  function addSource(kind: AddedSource): void {
    if (!canAdd) return openSettings();
    onLeave();
    const onDone = () => {
      account.invalidate();
      onAdded(kind);
    };
    bus.call('settings.addModelSource', { kind, onDone }).catch(() => openAccountSettings(bus));
  }

  return {
    ...(canOpen && { openSettings }),
    ...((canOpen || canAdd) && { addSource }),
  };
}

export function openAccountSettings(bus: CommandBus, anchor?: string): void {
  bus.call('settings.open', { paneId: 'account', ...(anchor && { anchor }) }).catch(() => {
    // An app without settings has nothing to open.
  });
}
