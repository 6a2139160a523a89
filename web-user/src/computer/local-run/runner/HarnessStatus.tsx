/*
 * Says in a few words whether a detected harness can run tasks: its version if it can, otherwise
 * what it lacks. It only draws, and leaves opening the update page to the caller.
 */
import { formatPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import type { DetectedHarness } from '../../machines/harnessDetection.ts';
import { plain } from '../../machines/placeTexts.ts';
import './runner.css';
import { runnerTexts as texts } from './runnerTexts.ts';

export interface HarnessStatusProps {
  item: DetectedHarness;
  /** Opens the page from which a newer version comes. */
  onUpdate: (url: string) => void;
}

/** Whether an agent on this computer can run tasks. */
export function HarnessStatus({ item, onUpdate }: HarnessStatusProps) {
  const t = useT();
  const { status, version, minVersion, installUrl } = item;
  // Without a version the word "Installed" takes its place, in the longer texts too: "0.3 · Needs
  // 0.9 or later", but "Installed · Needs update" when neither version is known.
  const now = version ? plain(version) : texts.installed;
  switch (status) {
    case 'ok':
      return <span className="rn-st">{t(now)}</span>;
    case 'old': {
      const needs = minVersion
        ? formatPair(texts.needs, { now, v: minVersion })
        : formatPair(texts.needsUpdate, { now });
      return (
        <>
          <span className="rn-st warn">{t(needs)}</span>
          {installUrl && (
            <Button size="sm" onClick={() => onUpdate(installUrl)}>
              {t(texts.update)}
            </Button>
          )}
        </>
      );
    }
    case 'unsupported':
      return <span className="rn-st">{t(texts.cloudOnly)}</span>;
    // `none` ends here, as would a status that has no case above.
    default:
      return <span className="rn-st">{t(texts.notInstalled)}</span>;
  }
}
