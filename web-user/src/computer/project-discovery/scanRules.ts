import type { Machine, ProjectScan } from '@qd/contracts/machine.ts';
import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import { isRevokedMachine } from '../machines/index.ts';
import { discoveryTexts as texts } from './discoveryTexts.ts';

/** The machine's app can look for projects, whether or not it can be reached now. */
export function canDiscoverProjects(machine: Machine): boolean {
  return (
    machine.kind === 'desktop' &&
    machine.capabilities?.includes('project_scan') === true &&
    !isRevokedMachine(machine)
  );
}

export function isScannableMachine(machine: Machine): boolean {
  return canDiscoverProjects(machine) && machine.status === 'online';
}

/** Why a scan has ended without projects. */
export function projectScanErrorText(scan: Partial<ProjectScan>): string {
  const { status, error_reason, error_message } = scan;
  if (status === 'expired') return translate(texts.expired);
  if (error_reason === 'unsupported') return translate(texts.unsupported);
  if (error_reason !== 'scan_failed') return translate(texts.unreachable);
  return error_message
    ? translate(texts.scanFailedWith, { err: error_message })
    : translate(texts.scanFailed);
}

/** A conflict is the service's word for a machine that can't do it now, or not at all. */
export function discoveryErrorText(error: unknown): string {
  if (!isApiErrorCode(error, 'CONFLICT')) return uiErrorText(error);
  return translate(refusalReason(error) === 'unsupported' ? texts.unsupported : texts.unreachable);
}
