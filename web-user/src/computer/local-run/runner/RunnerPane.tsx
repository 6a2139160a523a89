/*
 * Draws the settings page on where tasks can run: the default location, the harnesses of this
 * computer and the cloud server. The section for this computer starts with the result of
 * `useHarnessDetect`, and a rescan by the user takes its place from then on. The drawing tells
 * three states of a detection apart: undefined while it is under way, null when it failed, and
 * otherwise an object whose list may be empty.
 */
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import {
  HarnessIcon,
  harnessDisplayName,
  Icon,
  IconButton,
  LoadingRow,
  SettingsRow,
  SettingsSection,
  useToast,
} from '#kit/ui/index.ts';
import {
  detectHarnesses,
  detectionError,
  harnessDetectionTexts,
  type HarnessDetection,
} from '../../machines/harnessDetection.ts';
import { useHarnessDetect } from '../../machines/useHarnessDetect.ts';
import { CloudServerSection } from './CloudServerSection.tsx';
import { DefaultRunLocationRow } from './DefaultRunLocationRow.tsx';
import { HarnessStatus } from './HarnessStatus.tsx';
import { foundText, runnerTexts as texts } from './runnerTexts.ts';

/** Where tasks can run: here, with the agents that are installed, and on the cloud server. */
export function RunnerPane() {
  // `go` can be missing. The cloud section is then left out, since its button would lead nowhere.
  const { go } = useSettingsEnv();
  return (
    <>
      <DefaultRunLocationRow />
      <ThisComputerSection />
      {go && <CloudServerSection onManage={() => go('/computer')} />}
    </>
  );
}

function ThisComputerSection() {
  const t = useT();
  const toast = useToast();
  const { helper, openExternal } = useAppServices().platform;
  const first = useHarnessDetect(helper).detect;
  // The object around the result tells a failed scan, `{ detect: null }`, from no scan so far,
  // which is undefined. With the bare result and a fallback such as `??`, a failed scan would
  // bring the first list back.
  const [latest, setLatest] = useState<{ detect: HarnessDetection | null }>();
  const [isScanning, setIsScanning] = useState(false);
  const detect = latest ? latest.detect : first;

  async function rescan(): Promise<void> {
    if (!helper) return;
    // `latest` stays as it is during the scan, so the earlier result remains on screen and only
    // the button looks busy.
    setIsScanning(true);
    // A request that fails gives null here instead of an exception, so the lines below still run
    // and the button is freed.
    const found = await detectHarnesses(helper, { force: true });
    setIsScanning(false);
    setLatest({ detect: found });
    if (!found) return toast(t(texts.scanFailed), { error: true });
    // Missing harnesses are listed but not counted, while old and unsupported ones are. A list
    // with `ok`, `none` and `old` gives 2.
    toast(t(foundText, { n: found.items.filter(({ status }) => status !== 'none').length }));
  }

  return (
    <>
      <SettingsSection
        title={t(texts.thisComputer)}
        actions={
          <IconButton
            label={t(texts.rescan)}
            icon="refresh"
            size="sm"
            busy={isScanning}
            disabled={!helper}
            onClick={() => void rescan()}
          />
        }
      />
      {detect === undefined && <LoadingRow card label={t(harnessDetectionTexts.checking)} />}
      {detect === null && (
        <div className="sgroup">
          <SettingsRow
            icon={<Icon name="info" />}
            title={t(texts.cantCheck)}
            sub={t(texts.whyNot, { why: t(detectionError(helper)) })}
          />
        </div>
      )}
      {detect?.items.length === 0 && (
        <div className="sgroup">
          <SettingsRow title={t(harnessDetectionTexts.noneAvailable)} />
        </div>
      )}
      {detect && detect.items.length > 0 && (
        <div className="sgroup">
          {detect.items.map((item) => (
            <SettingsRow
              key={item.kind}
              icon={<HarnessIcon harness={item.kind} />}
              title={harnessDisplayName(item.kind)}
            >
              <HarnessStatus item={item} onUpdate={(url) => openExternal(url)} />
            </SettingsRow>
          ))}
        </div>
      )}
    </>
  );
}
