import { formatPair, type TextPair } from '@qd/core/text.ts';

const texts = {
  seconds: { zh: '{n} 秒', en: '{n} seconds' },
  minute: { zh: '{n} 分钟', en: '1 minute' },
  minutes: { zh: '{n} 分钟', en: '{n} minutes' },
  hour: { zh: '{n} 小时', en: '1 hour' },
  hours: { zh: '{n} 小时', en: '{n} hours' },
} satisfies Record<string, TextPair>;

export function offlineDurationText(ms: number): TextPair {
  const seconds = Math.max(1, Math.floor(ms / 1_000));
  if (seconds < 60) return formatPair(texts.seconds, { n: seconds });
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return formatPair(minutes === 1 ? texts.minute : texts.minutes, { n: minutes });
  const hours = Math.floor(minutes / 60);
  return formatPair(hours === 1 ? texts.hour : texts.hours, { n: hours });
}
