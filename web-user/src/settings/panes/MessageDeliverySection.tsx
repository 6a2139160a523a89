/*
 * Lets the user pick how messages sent during a turn are delivered, through a user setting that
 * useUserSetting loads and saves. The line under the row's title follows the choice, and the
 * select is locked while a save runs, so a second choice can't overtake the first.
 */
import { useT } from '#kit/text/useT.ts';
import {
  ErrorBanner,
  errorMessage,
  InfoTip,
  Select,
  SettingsRow,
  SettingsSection,
} from '#kit/ui/index.ts';
import { generalTexts as texts } from './generalTexts.ts';
import { useUserSetting } from './useUserSetting.ts';

const OPTIONS = [
  { value: 'queue', label: texts.queue, sub: texts.queueSub },
  { value: 'steer', label: texts.steer, sub: texts.steerSub },
] as const;

/** What becomes of messages that the user sends while the agent works. */
export function MessageDeliverySection() {
  const t = useT();
  const { value, choose, isSaving, loaded } = useUserSetting('default_message_delivery', 'queue');
  // A value that matches no option would leave the row without its explanation, so the text for
  // the first one, 'queue', is used then. The select still gets the value as it is.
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
