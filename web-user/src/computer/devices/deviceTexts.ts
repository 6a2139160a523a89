/*
 * Holds the wording about the devices that projects live on, as Chinese and English pairs that the
 * caller translates.
 */
import { formatPair, type TextPair } from '@qd/core/text.ts';

const texts = {
  runsOnNamed: { zh: '在「{name}」上执行', en: 'Runs on “{name}”' },
  runsOnOther: { zh: '在另一台电脑上执行', en: 'Runs on another computer' },
} satisfies Record<string, TextPair>;

/** Where a project's tasks run that lives on another computer. */
export function runsOnText(deviceName: string | undefined): TextPair {
  // An empty name counts as unknown too, so the text never shows empty quotation marks.
  if (!deviceName) return texts.runsOnOther;
  return formatPair(texts.runsOnNamed, { name: deviceName });
}

export const noDeviceText: TextPair = {
  zh: '没有记录所在设备，不能在这里新建任务',
  en: 'No device is recorded for this project, so you can’t start a new task here',
};

export const deviceOfflineText: TextPair = { zh: '设备离线', en: 'Device offline' };
