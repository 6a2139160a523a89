import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { PageHeader } from '#app/shell/index.ts';
import { useShortcutLabel } from '#app/shortcuts/index.ts';
import { useRegistryList } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';

export interface NewTaskHeaderProps {
  title: string | undefined;
  /** The page is one of several panes. */
  inline: boolean;
}

export function NewTaskHeader({ title, inline }: NewTaskHeaderProps) {
  return (
    <PageHeader inline={inline} actions={<CloudServerButton />}>
      {title && <b className="cut">{title}</b>}
    </PageHeader>
  );
}

/** Leads to the cloud server, where a feature has a page for it. */
function CloudServerButton() {
  const t = useT();
  const withKeys = useShortcutLabel();
  const navigate = useNavigate();
  const tabs = useRegistryList(useAppServices().registries.drawerTabs);
  if (!tabs.some(({ type }) => type === 'computer')) return null;
  const label = t(rightPanelTexts.cloudServer);
  return (
    <IconButton
      icon="computer"
      label={label}
      data-tip={withKeys(label, 'computer')}
      onClick={() => void navigate('/computer')}
    />
  );
}
