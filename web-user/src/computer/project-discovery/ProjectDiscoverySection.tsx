import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, SettingsRow } from '#kit/ui/index.ts';
import { listMachinesCached } from '../machines/index.ts';
import { discoveryTexts as texts } from './discoveryTexts.ts';
import { ProjectDiscoveryDialog } from './ProjectDiscoveryDialog.tsx';
import { canDiscoverProjects } from './scanRules.ts';

/** The way to projects on the user's computers. Hidden while none of these can look for them. */
export function ProjectDiscoverySection({ pollMs }: { pollMs?: number }) {
  const t = useT();
  const { api } = useAppServices();
  const [isOpen, setIsOpen] = useState(false);
  const { data: canDiscover } = useAsyncData(async () => {
    const { workspace_id } = await api.call('workspace.Get', {});
    return (await listMachinesCached(api, workspace_id)).some(canDiscoverProjects);
  }, [api]);

  if (!canDiscover) return null;
  return (
    <div className="sgroup pd-s">
      <SettingsRow title={t(texts.title)} sub={t(texts.sub)}>
        <Button variant="plain" size="sm" onClick={() => setIsOpen(true)}>
          {t(texts.discoverAgain)}
        </Button>
      </SettingsRow>
      {isOpen && (
        <ProjectDiscoveryDialog
          onClose={() => setIsOpen(false)}
          {...(pollMs !== undefined && { pollMs })}
        />
      )}
    </div>
  );
}
