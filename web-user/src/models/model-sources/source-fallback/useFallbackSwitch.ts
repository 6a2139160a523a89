import type { ModelConfig } from '@qd/contracts/models.ts';
import { isApiErrorCode, ZhEnError } from '@qd/core/api/errors.ts';
import type { TextTemplate } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useToast } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';

/** What the owner of the configuration hands to whatever changes it. */
export interface FallbackOwner {
  config: ModelConfig;
  /** Takes the configuration that a change has answered. */
  onChange: (config: ModelConfig) => void;
  /** The one that is shown is out of date. */
  onReload: () => void;
}

export interface FallbackSwitchOptions extends Omit<FallbackOwner, 'config'> {
  stored: boolean;
  operation:
    | 'account.SetManagedFallback'
    | 'account.SetByokFallback'
    | 'account.SetAutoSourceFallback';
  texts: { turnedOn: TextTemplate; turnedOff: TextTemplate };
}

/** The service has newer settings than this screen. They were loaded again, and nothing was changed. */
class ChangedElsewhereError extends ZhEnError {
  override name = 'ChangedElsewhereError';
}

/**
 * Lets a turn go on with another source, which may cost money. What the user chooses shows at once;
 * a second change waits until the first is answered, so that the switch never differs from the
 * service.
 */
export function useFallbackSwitch(options: FallbackSwitchOptions) {
  const { stored, operation, texts, onChange, onReload } = options;
  const t = useT();
  const { call } = useSettingsEnv();
  const push = useToast();
  const [wanted, setWanted] = useState<boolean>();

  /** The end of the change before. */
  const last = useRef(Promise.resolve());

  /** Fails with what to tell the user. */
  function change(enabled: boolean): Promise<void> {
    const changing = last.current.then(() => send(enabled));
    last.current = changing.catch(() => undefined);
    return changing;
  }

  async function send(enabled: boolean): Promise<void> {
    setWanted(enabled);
    try {
      onChange(await call(operation, { enabled }));
      push(t(enabled ? texts.turnedOn : texts.turnedOff));
    } catch (error) {
      if (!isApiErrorCode(error, 'CONFLICT')) throw error;
      onReload();
      throw new ChangedElsewhereError(modelsTexts.changedElsewhere, { cause: error });
    } finally {
      setWanted(undefined);
    }
  }

  /** As `change`, and tells of a failure itself. */
  async function toggle(enabled: boolean): Promise<void> {
    try {
      await change(enabled);
    } catch (error) {
      const err = errorMessage(error);
      const isKnown = error instanceof ChangedElsewhereError;
      push(isKnown ? err : t(modelsTexts.opFailed, { err }), { error: true });
    }
  }

  return { isOn: wanted ?? stored, change, toggle };
}
