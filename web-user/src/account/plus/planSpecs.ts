/*
 * Turns the numbers of a plan into short texts in the current language. `planSpecItems` decides
 * which values are known, and `planSpecLine` builds on it, so both leave out the same gaps. The
 * lines are put together by `joined`, which drops empty parts before it sets the dots.
 */
import type { Plan } from '@qd/contracts/billing.ts';
import { translate } from '#kit/text/language.ts';
import type { IconName } from '#kit/ui/index.ts';
import { plusTexts } from './plusTexts.ts';

export interface PlanSpecItem {
  key: 'cpu' | 'ram' | 'disk' | 'traffic';
  value: string;
  label: string;
}

export const SPEC_ICONS: Readonly<Record<PlanSpecItem['key'], IconName>> = {
  cpu: 'cpu',
  ram: 'ram-ln',
  disk: 'disk-ln',
  traffic: 'arrowup',
};

const GB_OF_TB = 1024;

export function formatTraffic(gb: number): string {
  // Only whole terabytes change the unit: 2048 gives "2 TB", while 1536 stays "1536 GB".
  return gb >= GB_OF_TB && gb % GB_OF_TB === 0 ? `${gb / GB_OF_TB} TB` : `${gb} GB`;
}

/** What the plan's cloud server has, as far as it is known. */
export function planSpecItems({
  vcpu,
  memory_gib,
  disk_gib,
  traffic_gb_per_month,
}: Plan): PlanSpecItem[] {
  const { cpuCores, ram, storage, traffic } = plusTexts;
  // A missing value or a 0 ends its `&&` early and leaves a falsy entry, which the filter below
  // removes. The order here is the order on screen.
  const items: (PlanSpecItem | undefined | 0 | null)[] = [
    vcpu && { key: 'cpu', value: translate(cpuCores, { n: vcpu }), label: 'CPU' },
    memory_gib && { key: 'ram', value: `${memory_gib} GB`, label: translate(ram) },
    disk_gib && { key: 'disk', value: `${disk_gib} GB`, label: translate(storage) },
    traffic_gb_per_month && {
      key: 'traffic',
      value: formatTraffic(traffic_gb_per_month),
      label: translate(traffic),
    },
  ];
  return items.filter((item) => Boolean(item)) as PlanSpecItem[];
}

/** The same in one line. */
export function planSpecLine(plan: Plan | undefined): string {
  if (!plan) return '';
  const numbers = planSpecItems(plan)
    .filter(({ key }) => key !== 'traffic')
    .map(({ value }) => value);
  // Traffic was taken out before, so a plan of which only the traffic is known falls back to its
  // summary, too.
  if (numbers.length === 0) return plan.spec_summary ?? '';
  return joined([...numbers, plan.public_ip && translate(plusTexts.publicIp)]);
}

export function planImageLine({ os_image_label, public_ip }: Plan): string {
  return joined([os_image_label, public_ip && translate(plusTexts.dedicatedIp)]);
}

/** The size as a name, as in "4 vCPU · 8 GB". */
export function planSpecName(plan: Plan | undefined): string {
  const { vcpu: cpu, memory_gib: ram } = plan ?? {};
  // Half a name would mislead, so without either number it is empty.
  return cpu && ram ? translate(plusTexts.planSpec, { cpu, ram }) : '';
}

function joined(parts: readonly (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}
