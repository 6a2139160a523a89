import type { MessageDelivery } from '@qd/contracts/messages.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { readDefaultDelivery, writeDefaultDelivery } from '#app/preferences/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  ErrorBanner,
  errorMessage,
  InfoTip,
  Select,
  SettingsRow,
  SettingsSection,
  useToast,
} from '#kit/ui/index.ts';
import { generalTexts as texts } from './generalTexts.ts';
import { useSavedChoice } from './useSavedChoice.ts';

const OPTIONS = [
  { value: 'queue', label: texts.queue, sub: texts.queueSub },
  { value: 'steer', label: texts.steer, sub: texts.steerSub },
] as const;

/** What becomes of messages that the user sends while the agent works. */
export function MessageDeliverySection() {
  const t = useT();
  const toast = useToast();
  const { call, me } = useSettingsEnv();
  const { user_id: userId } = me.user;
  const loaded = useAsyncData(() => readDefaultDelivery(call, userId), [call, userId]);
  const { value, choose, isSaving } = useSavedChoice<MessageDelivery>(
    loaded.data ?? 'queue',
    async (delivery) => {
      try {
        await writeDefaultDelivery(call, userId, delivery);
      } catch (error) {
        const isConflict = isApiErrorCode(error, 'CONFLICT');
        toast(isConflict ? t(texts.conflict) : errorMessage(error), { error: true });
        if (isConflict) return readDefaultDelivery(call, userId);
        throw error;
      }
      toast(t(commonWords.saved));
      return delivery;
    },
  );
  const shown = OPTIONS.find((option) => option.value === value) ?? OPTIONS[0];
  return (
    <>
      <SettingsSection
        title={t(texts.chat)}
        info={<InfoTip label={t(texts.aboutChat)}>{t(texts.chatInfo)}</InfoTip>}
      />
      <ErrorBanner
        error={loaded.error}
        format={errorMessage}
        onRetry={() => void loaded.reload()}
      />
      <div className="sgroup">
        <SettingsRow title={t(texts.delivery)} sub={t(shown.sub)}>
          <Select
            aria-label={t(texts.delivery)}
            value={value}
            options={OPTIONS.map((option) => ({ value: option.value, label: t(option.label) }))}
            disabled={isSaving}
            onChange={(delivery) => void choose(delivery)}
          />
        </SettingsRow>
      </div>
    </>
  );
}
