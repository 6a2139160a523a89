import { ApiError } from '@qd/core/api/errors.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';

/** Why the device that holds a project's files can't show them, by the service's reason. */
export const deviceUnavailableTexts = {
  project_not_on_cloud: {
    title: { zh: '仅在你的电脑上', en: 'Only on your computer' },
    hint: {
      zh: '在客户端上云后，可以在这里查看文件。',
      en: 'Move it to the cloud from the desktop app to browse files here.',
    },
  },
  machine_offline: {
    title: { zh: '设备离线', en: 'Device offline' },
    hint: {
      zh: '项目文件在执行任务的设备上，请打开那台设备上的客户端并保持联网后再查看。',
      en: 'Project files are on the device running this task. Open the app on that device and keep it online, then try again.',
    },
  },
  helper_outdated: {
    title: { zh: '请升级客户端', en: 'Update the app' },
    hint: {
      zh: '设备上的客户端版本过旧，不支持在这里查看设备上的文件，升级后即可查看。',
      en: 'The app on that device is too old to show its files here. Update it to view them.',
    },
  },
  exec_disabled: {
    title: { zh: '未允许执行', en: 'Not allowed to run' },
    hint: {
      zh: '请在设备上的客户端里开启「允许执行」后再查看文件。',
      en: 'Turn on Allow to run in the app on that device, then view the files again.',
    },
  },
  machine_not_found: {
    title: { zh: '设备未接入当前工作空间', en: 'Device not in this workspace' },
    hint: {
      zh: '这台设备没有接入当前工作空间，无法查看它上面的文件。',
      en: 'This device isn’t connected to the current workspace, so its files can’t be viewed.',
    },
  },
  machine_revoked: {
    title: { zh: '设备已移除', en: 'Device removed' },
    hint: {
      zh: '这台设备已从你的账号中移除，无法查看它上面的文件。',
      en: 'This device was removed from your account, so its files can’t be viewed.',
    },
  },
  no_local_folder: {
    title: { zh: '这个项目不在此设备上', en: 'This project isn’t on this device' },
    hint: {
      zh: '设备上找不到这个项目的文件夹，请在设备上的客户端里打开这个项目后再查看。',
      en: 'The project folder wasn’t found on that device. Open this project in the app on that device, then try again.',
    },
  },
  machine_timeout: {
    title: { zh: '设备没有及时响应', en: 'Device didn’t respond' },
    hint: {
      zh: '请稍后重试；一直这样时，请检查设备上的客户端是否在运行。',
      en: 'Try again later. If this keeps happening, check that the app is running on that device.',
    },
  },
} satisfies Record<string, Record<'title' | 'hint', TextPair>>;

/** In the current language. Undefined when a request for files failed for another reason. */
export function deviceUnavailableReason(
  error: unknown,
): { title: string; hint: string } | undefined {
  const reason = error instanceof ApiError ? error.body?.details?.reason : undefined;
  const texts = lookUp(deviceUnavailableTexts, reason);
  return texts && { title: translate(texts.title), hint: translate(texts.hint) };
}
