import { lookUp } from '@qd/core/lookUp.ts';
import { Icon } from '../icons/Icon.tsx';
import { logoFor } from './connectorLogos.ts';
import { LogoShape } from './LogoShape.tsx';
import { PRODUCT_LOGOS } from './products.ts';

export interface ConnectorLogoProps {
  name: string;
  /** `mcp-http`, `mcp-stdio` or another kind: chooses the icon where there is no logo. */
  kind?: string;
}

/** The mark of a connector, plugin or skill, in front of its row. */
export function ConnectorLogo({ name, kind }: ConnectorLogoProps) {
  const { key, fallback } = logoFor(name, kind);
  if (fallback) return <Icon name={key} className="rz-rowlogo is-fb" data-logo={key} />;
  const logo = lookUp(PRODUCT_LOGOS, key);
  return logo && <LogoShape logo={logo} className="rz-rowlogo" data-logo={key} />;
}
