import type { ConnectorAccess } from '@qd/contracts/connector.ts';
import { useState, type ReactNode } from 'react';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  classNames,
  Dialog,
  IconButton,
  LoadingRow,
  SettingsRow,
  Status,
} from '#kit/ui/index.ts';
import { accessTexts as texts } from './accessTexts.ts';
import { connectorsTexts } from './connectorsTexts.ts';
import { ConnectorTools } from './ConnectorTools.tsx';
import { useConnectorAccess } from './useConnectorAccess.ts';

const WIDTH_PX = 640;
const HEIGHT_PX = 680;
const MAIL_CONNECTORS = ['gmail', 'outlook'];

export interface ConnectorAccessSheetProps {
  connectorRef: string;
  provider: string;
  name: string;
  logo: ReactNode;
  desc: string;
  /** GitHub decides itself which repositories are open, on this page. */
  githubManageUrl?: string;
  /** The account's access was given at Google, and changes there: anew when it has ended. */
  onGrant?: (reauth: boolean) => void;
  /** What the user loses by disconnecting. */
  disconnectNote?: string;
  onClose: () => void;
  /** The account is disconnected. */
  onRevoked: () => void;
}

/** One connected account: what agents may do with it, and the way to disconnect it. */
export function ConnectorAccessSheet(props: ConnectorAccessSheetProps) {
  const { connectorRef, provider, name, logo, desc, disconnectNote, onClose, onRevoked } = props;
  const t = useT();
  const state = useConnectorAccess(connectorRef);
  const { access, isLoading, isBusy, error } = state;
  const [isConfirming, setIsConfirming] = useState(false);
  const close = () => {
    if (!isBusy) onClose();
  };

  async function disconnect(): Promise<void> {
    if (await state.revoke()) onRevoked();
    else setIsConfirming(false);
  }

  return (
    <Dialog
      title={name}
      className="cn-sheet"
      width={WIDTH_PX}
      height={HEIGHT_PX}
      closable={!isBusy}
      onClose={close}
      footer={
        <>
          <Status as="span" className="sp cn-saving">
            {isBusy && !isConfirming && t(commonWords.saving)}
          </Status>
          {/* One button, so that the focus stays: who is asked begins on the way out. */}
          <Button
            key="turn"
            variant={isConfirming ? 'secondary' : 'danger'}
            disabled={isBusy || (!isConfirming && (isLoading || !canDisconnect(access)))}
            onClick={() => setIsConfirming(!isConfirming)}
          >
            {t(isConfirming ? commonWords.cancel : commonWords.disconnect)}
          </Button>
          {isConfirming ? (
            <Button
              key="disconnect"
              className="btn-danger-fill"
              busy={isBusy}
              onClick={() => void disconnect()}
            >
              {t(commonWords.disconnect)}
            </Button>
          ) : (
            <Button key="done" variant="primary" disabled={isBusy} onClick={onClose}>
              {t(commonWords.done)}
            </Button>
          )}
        </>
      }
    >
      <div className="cn-head">
        <IconButton
          icon="arrow-left"
          label={t(commonWords.back)}
          disabled={isBusy}
          onClick={() => (isConfirming ? setIsConfirming(false) : onClose())}
        />
        {t(texts.manageConnector)}
      </div>
      <div className="cn-body">
        <div className="cn-who">
          <span className="cn-tile">{logo}</span>
          <div>
            <b>{name}</b>
            <p>{desc}</p>
          </div>
        </div>
        {isConfirming ? (
          <div>
            <h3>{t(connectorsTexts.disconnectTitle, { name })}</h3>
            <p>{disconnectNote ?? t(connectorsTexts.disconnectApp)}</p>
          </div>
        ) : (
          <>
            {isLoading && !access && <LoadingRow label={t(texts.loading)} />}
            {access && <AccessDetails {...props} state={{ ...state, access }} />}
            {access && MAIL_CONNECTORS.includes(provider) && (
              <p className="cn-note">{t(texts.mailAsks)}</p>
            )}
          </>
        )}
        {error && (
          <Banner
            tone="danger"
            action={
              <Button variant="plain" size="sm" disabled={isBusy} onClick={state.reload}>
                {t(texts.reload)}
              </Button>
            }
          >
            {error}
          </Banner>
        )}
      </div>
    </Dialog>
  );
}

const canDisconnect = (access: ConnectorAccess | undefined) =>
  access !== undefined && access.status !== 'revoked';

interface AccessDetailsProps extends ConnectorAccessSheetProps {
  state: ReturnType<typeof useConnectorAccess> & { access: ConnectorAccess };
}

function AccessDetails({ name, githubManageUrl, onGrant, state }: AccessDetailsProps) {
  const t = useT();
  const { access, isLoading, isBusy, switchTool } = state;
  const { status, account } = access;
  const isExpired = status === 'reauth';
  const statusText = isExpired
    ? connectorsTexts.expired
    : status === 'revoked'
      ? commonWords.disconnected
      : connectorsTexts.connected;
  return (
    <div className="cn-access" aria-busy={isLoading || isBusy}>
      <h3>{t(texts.account)}</h3>
      <div className="cn-box">
        <SettingsRow title={account?.label || name}>
          <span className={classNames('cn-status', status === 'active' && 'is-active')}>
            {t(statusText)}
          </span>
        </SettingsRow>
      </div>
      {githubManageUrl && (
        <p className="cn-more">
          {t(texts.onGithub)}
          <ExternalLink href={githubManageUrl}>{t(texts.manageOnGithub)}</ExternalLink>
        </p>
      )}
      {onGrant && (
        <p className="cn-more">
          {t(isExpired ? texts.reconnectForEmail : texts.followsGoogle)}
          <Button size="sm" disabled={isBusy} onClick={() => onGrant(isExpired)}>
            {t(isExpired ? commonWords.reconnect : texts.changeGranted)}
          </Button>
        </p>
      )}
      <div>
        <h3>{t(texts.access)}</h3>
        <p className="cn-note">{t(texts.accessNote)}</p>
      </div>
      <ConnectorTools
        access={access}
        isBusy={isLoading || isBusy}
        onSwitch={(tool) => void switchTool(tool)}
      />
    </div>
  );
}
