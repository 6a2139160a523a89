import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { NEW_TASK_KEY } from '#app/tasks/index.ts';
import { textOf, typedOf } from '#app/typed/index.ts';
import { useSignedInUserId } from '#app/useSignedIn.ts';
import { useDeviceRemoved } from '#computer/machines/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button } from '#kit/ui/index.ts';
import { isLocalProject, newSessionPrefsStoreOf } from '../../new-task/selection/index.ts';

const texts = {
  removed: {
    zh: '执行设备已被移除。已完成的步骤都保留着。',
    en: 'The device running this task was removed. Finished steps are kept.',
  },
  goOn: { zh: '在云端继续', en: 'Continue in the cloud' },
} satisfies Record<string, TextPair>;

export interface DeviceRemovedBannerProps {
  session: Session;
  project: Project | undefined;
}

/** Above the composer of a chat whose device the user has removed: the way to a new task without it. */
export function DeviceRemovedBanner({ session, project }: DeviceRemovedBannerProps) {
  const t = useT();
  const { storage } = useAppServices().platform;
  const userId = useSignedInUserId() ?? '';
  const navigate = useNavigate();
  if (!useDeviceRemoved(session)) return null;

  async function goOn(): Promise<void> {
    const { session_id } = session;
    // A project that was only on the device has gone with it.
    const projectId = project && !isLocalProject(project) ? project.project_id : null;
    const typed = typedOf(storage);
    const text = textOf(typed.get(session_id));
    // What is written there already stays.
    if (text && !textOf(typed.get(NEW_TASK_KEY))) {
      typed.set(NEW_TASK_KEY, text);
      typed.drop(session_id);
    }
    await newSessionPrefsStoreOf(storage).write(userId, { host: 'cloud', projectId });
    await navigate(projectId ? `/new/${projectId}` : '/');
  }
  return (
    <Banner
      action={
        <Button variant="plain" size="sm" onClick={() => void goOn()}>
          {t(texts.goOn)}
        </Button>
      }
    >
      {t(texts.removed)}
    </Banner>
  );
}
