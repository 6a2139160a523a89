/*
 * Shows the tools of one account as a list that folds under a count of the enabled ones. Only the
 * folding is kept here. A switch hands its tool to the caller, and the row changes when new access
 * comes in through the props. One function yields the reason that both locks a switch and explains
 * the lock.
 */
import type { ConnectorAccess, ConnectorTool } from '@qd/contracts/connector.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useId, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Chevron, SettingsRow, Status, Switch } from '#kit/ui/index.ts';
import { accessTexts as texts } from './accessTexts.ts';
import { useServiceText } from './serviceText.ts';

export interface ConnectorToolsProps {
  access: ConnectorAccess;
  isBusy: boolean;
  onSwitch: (tool: ConnectorTool) => void;
}

/** The tools that an account brings, each with its switch. */
export function ConnectorTools({ access, isBusy, onSwitch }: ConnectorToolsProps) {
  const t = useT();
  const serviceText = useServiceText();
  const [isOpen, setIsOpen] = useState(true);
  const listId = useId();
  const { status, tools } = access;
  // Stays below the hooks, so that their order is the same when the tools go from none to some.
  if (tools.length === 0) return <p className="cn-note">{t(texts.noTools)}</p>;

  // Locked tools count too: two enabled out of three give "2 of 3 enabled".
  const n = tools.filter(({ enabled }) => enabled).length;
  return (
    <div className="cn-box">
      <button
        type="button"
        className="cn-sum"
        aria-expanded={isOpen}
        aria-controls={listId}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Status as="span">{t(texts.enabledCount, { n, total: tools.length })}</Status>
        <Chevron open={isOpen} />
      </button>
      <div id={listId} hidden={!isOpen}>
        {tools.map((tool) => {
          // The subtitle is the first of these with text: the service's reason, the state, the
          // description. A reason alone doesn't lock the switch.
          const state = stateOf(tool, status);
          const label = serviceText(tool.label);
          return (
            <SettingsRow
              key={tool.id}
              title={label}
              sub={serviceText(tool.reason) || (state ? t(state) : serviceText(tool.description))}
            >
              <Switch
                label={label}
                checked={tool.enabled}
                disabled={isBusy || state !== undefined}
                onChange={() => onSwitch(tool)}
              />
            </SettingsRow>
          );
        })}
      </div>
    </div>
  );
}

/** Why the user can't switch a tool. */
function stateOf(
  { granted, mutable }: ConnectorTool,
  status: ConnectorAccess['status'],
): TextPair | undefined {
  // The connection's status comes before the tool's own fields, so a granted and mutable tool is
  // locked too under reauth.
  if (status === 'reauth') return texts.needsReconnect;
  if (status === 'revoked') return texts.lost;
  if (!granted) return texts.notGranted;
  return mutable ? undefined : texts.fixed;
}
