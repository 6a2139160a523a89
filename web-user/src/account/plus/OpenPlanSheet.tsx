import { useEffect, useMemo, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { SettingsBridge, SettingsHostProvider } from '#app/settings-bridge/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { plusResumeText } from './activation/index.ts';
import { PlusSheet } from './checkout/index.ts';

/** The sheet of the plan, opened for what the user wanted to do. */
export function OpenPlanSheet() {
  const { goTo } = useAppServices().navigation;
  const { plan, user, workspace } = useWorkspace();
  const { summary, gated, info, close } = plan;
  const { pathname, search } = useLocation();
  const t = useT();
  const [isWaiting, setIsWaiting] = useState(false);
  const wasGated = useRef(gated);

  // The plan has come some other way. A payment that is awaited here has more to say.
  useEffect(() => {
    if (wasGated.current && !gated && summary && !isWaiting) close();
    wasGated.current = gated;
  }, [gated, summary, isWaiting, close]);

  const host = useMemo(
    () => ({
      me: { user, workspace },
      loginMethod: () => '',
      accountUrl: '/account/',
      go: (path: string) => goTo(path),
    }),
    [user, workspace, goTo],
  );
  const purpose = { action: info?.action, intent: info?.intent };
  const resumeText = plusResumeText(purpose);

  return (
    <SettingsHostProvider value={host}>
      <SettingsBridge>
        <PlusSheet
          planId={info?.planId ?? summary?.plan_id}
          returnTo={{ route: pathname + search, ...purpose }}
          startLabel={resumeText && t(resumeText)}
          onClose={close}
          onActivated={() => void plan.reload()}
          onWaitingChange={setIsWaiting}
          onDeclineResume={plan.dropResume}
        />
      </SettingsBridge>
    </SettingsHostProvider>
  );
}
