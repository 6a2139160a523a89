import type { ConnectorCatalogEntry } from '@qd/contracts/connector.ts';
import { ConnectorLogo, connectorLogoKey, Icon } from '#kit/ui/index.ts';

export function ConnectorEntryLogo({ entry }: { entry: ConnectorCatalogEntry }) {
  const key = connectorLogoKey(entry.logo_key || entry.provider);
  return key ? (
    <ConnectorLogo name={key} />
  ) : (
    <Icon name="connector" size={20} className="rz-rowlogo" />
  );
}
