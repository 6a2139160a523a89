import type { ScopeConfig } from '@qd/contracts/config.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { readSetting, writeSettings } from '#app/preferences/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useToast } from '#kit/ui/index.ts';
import { generalTexts as texts } from './generalTexts.ts';
import { useSavedChoice, type SavedChoice } from './useSavedChoice.ts';

export interface UserSetting<Value> extends SavedChoice<Value> {
  /** As far as the service has told it. */
  loaded: AsyncData<Value>;
}

/**
 * A setting that counts on all devices of the user, and says itself how saving it went. With a new
 * name, the service keeps a new one: `useUserSetting('show_hints', true)`.
 */
export function useUserSetting<Name extends string, Value extends ScopeConfig[Name] & {}>(
  name: Name,
  unlessChosen: Value,
): UserSetting<Value> {
  const t = useT();
  const toast = useToast();
  const { call, me } = useSettingsEnv();
  const { user_id: userId } = me.user;
  const read = async () => ((await readSetting(call, userId, name)) as Value) ?? unlessChosen;
  const loaded = useAsyncData(read, [call, userId, name]);
  const choice = useSavedChoice(loaded.data ?? unlessChosen, async (value) => {
    try {
      await writeSettings(call, userId, { [name]: value });
    } catch (error) {
      const isConflict = isApiErrorCode(error, 'CONFLICT');
      toast(isConflict ? t(texts.conflict) : errorMessage(error), { error: true });
      if (isConflict) return loaded.reload();
      throw error;
    }
    loaded.setData(() => value);
    toast(t(commonWords.saved));
  });
  return { ...choice, loaded };
}
