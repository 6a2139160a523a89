import type { ComponentType } from 'react';
import { useLocation } from 'react-router';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { uiErrorText } from '../services/errorText.ts';
import { PageHeader } from '../shell/PageHeader.tsx';
import { useShellActions } from '../shell/shellContext.tsx';
import { isSettingsPath } from '../shell/settingsTrail.ts';
import { latePart } from './latePart.tsx';
import { WayOn, type MissingPartProps } from './MissingPart.tsx';
import './MissingPart.css';

/** A page that loads when it is first opened. Where it can’t be loaded, its head still leads on. */
export const latePage = <Props extends object>(load: () => Promise<ComponentType<Props>>) =>
  latePart(load, MissingPage);

/** In a split view, a page stands in a `pane`. */
export function MissingPage({ pane, ...props }: MissingPartProps & { pane?: unknown }) {
  const t = useT();
  const { exitSettings } = useShellActions();
  const isSettings = isSettingsPath(useLocation().pathname);
  return (
    <div className="page-main">
      <PageHeader
        inline={pane !== undefined || isSettings}
        back={isSettings ? { label: t(commonWords.back), onClick: exitSettings } : undefined}
      />
      <div className="empty page-missing" role="alert">
        <Icon name="cloud" size={22} />
        <p>{uiErrorText(props.error)}</p>
        <WayOn {...props} variant="plain" />
      </div>
    </div>
  );
}
