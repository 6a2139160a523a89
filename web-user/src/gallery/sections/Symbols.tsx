/*
 * Lays out the icons and logos of the UI kit for comparison by eye. The names come from the keys
 * of the kit's own tables, so a symbol added there appears here without a change. Sizes and
 * fallbacks are written out by hand, since no table lists them.
 */
import { HarnessIcon, VendorIcon, ConnectorLogo, HARNESS_NAMES, Icon } from '#kit/ui/index.ts';
import { ICONS, type IconName } from '#kit/ui/icons/icons.ts';
import { VENDOR_LOGOS } from '#kit/ui/logos/agents.ts';
import { PRODUCT_LOGOS } from '#kit/ui/logos/products.ts';

/**
 * The vendor `other` is added to the vendors that have a logo. The connector name `-` is drawn
 * without a kind and then with each of two `mcp` kinds, to compare how the kind affects the
 * picture.
 */
export default function Symbols() {
  return (
    <>
      <div className="gal-group">
        <h2>Icons</h2>
        <div className="gal-line">
          {(Object.keys(ICONS) as IconName[]).map((name) => (
            <span key={name} data-tip={name}>
              <Icon name={name} />
            </span>
          ))}
        </div>
        <h2>Sizes</h2>
        <div className="gal-line">
          {[12, 13, 14, 15, 16, 18, 22].map((size) => (
            <Icon key={size} name="settings" size={size} />
          ))}
        </div>
      </div>
      <div className="gal-group">
        <h2>Agents and models</h2>
        <div className="gal-line">
          {Object.keys(HARNESS_NAMES).map((harness) => (
            <HarnessIcon key={harness} harness={harness} />
          ))}
          {[...Object.keys(VENDOR_LOGOS), 'other'].map((vendor) => (
            <VendorIcon key={vendor} vendor={vendor} />
          ))}
        </div>
        <h2>Connectors, plugins, skills</h2>
        <div className="gal-line">
          {Object.keys(PRODUCT_LOGOS).map((name) => (
            <ConnectorLogo key={name} name={name} />
          ))}
          <ConnectorLogo name="-" />
          <ConnectorLogo name="-" kind="mcp-http" />
          <ConnectorLogo name="-" kind="mcp-stdio" />
        </div>
      </div>
    </>
  );
}
