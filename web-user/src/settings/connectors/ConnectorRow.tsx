import type { ConnectorCatalogEntry } from '@qd/contracts/connector.ts';
import type { ReactNode, Ref } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, InfoTip, SettingsRow } from '#kit/ui/index.ts';
import { ConnectorEntryLogo } from './ConnectorEntryLogo.tsx';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { useServiceText } from './serviceText.ts';

export interface ConnectorRowProps {
  entry: ConnectorCatalogEntry;
  /** Explains the connector behind a small button. */
  hasInfo?: boolean;
  /** Its state and whose account it is. */
  state?: ConnectorStateProps;
  /** Stands in place of the state. */
  summary?: string;
  warning?: string;
  /** Draws the eye to the row for a moment. */
  marked?: boolean;
  ref?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** One connector with its account and what can be done with it. */
export function ConnectorRow(props: ConnectorRowProps) {
  const { entry, hasInfo, state, summary, warning, marked, ref, children } = props;
  const t = useT();
  const serviceText = useServiceText();
  const { name } = entry;
  const info = serviceText(entry.info) || serviceText(entry.summary);
  return (
    <div ref={ref} className={classNames('cn-row', marked && 'is-marked')}>
      <SettingsRow
        logo={<ConnectorEntryLogo entry={entry} />}
        title={
          <>
            {name}
            {hasInfo && <InfoTip label={t(texts.about, { name })}>{info}</InfoTip>}
          </>
        }
        sub={
          (state || summary || warning) && (
            <>
              {state ? <ConnectorState {...state} /> : summary}
              {warning && <span className="cn-warning">{warning}</span>}
            </>
          )
        }
      >
        {children}
      </SettingsRow>
    </div>
  );
}

interface ConnectorStateProps {
  isExpired?: boolean;
  account: string;
  /** What the account may be used for. */
  use?: string;
}

function ConnectorState({ isExpired, account, use }: ConnectorStateProps) {
  const t = useT();
  const rest = [account, use].filter(Boolean).map((part) => ` · ${part}`);
  return (
    <>
      {isExpired ? <span className="cn-expired">{t(texts.expired)}</span> : t(texts.connected)}
      {rest}
    </>
  );
}
