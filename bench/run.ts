import type { Figure } from './figure.ts';
import type { Limit } from './limits.ts';
import { type Reference, references } from './reference.ts';

/**
 * Measures everything, or what the arguments name, and fails when a limit is broken. Nothing else
 * should run meanwhile.
 */
const BENCHES: Record<string, () => Promise<{ default: () => Promise<Figure[]> }>> = {
  app: () => import('./app.ts'),
  program: () => import('./program.ts'),
  secrets: () => import('./secrets.ts'),
  newTask: () => import('./newTask.ts'),
  composer: () => import('./composer.ts'),
  upload: () => import('./upload.ts'),
  fold: () => import('./timeline.ts'),
  sidebar: () => import('./sidebarView.ts'),
  fullAccount: () => import('./fullAccount.ts'),
  markdown: () => import('./markdown.ts'),
  timeline: () => import('./timelineView.ts'),
  chat: () => import('./chatPage.ts'),
  changes: () => import('./changes.ts'),
  panes: () => import('./panes.ts'),
  memory: () => import('./memory.ts'),
};

/** What takes longer than half a minute on an idle machine, roughly. */
const MINUTES: Readonly<Record<string, number>> = { timeline: 3, chat: 1, memory: 1.5 };

const names = process.argv.slice(2);
const chosen = Object.entries(BENCHES).filter(([name]) => !names.length || names.includes(name));
const minutes = chosen.reduce((sum, [name]) => sum + (MINUTES[name] ?? 0.4), 0);
console.log(`This takes about ${Math.ceil(minutes)} min on an idle machine.`);

const round = (value: number) => Number(value.toFixed(1));

for (const [name, load] of chosen) {
  console.log(`Measuring: ${name} …`);
  const bench = await load();
  const found = await bench.default();
  // Anew for each bench: the machine may have become slower since, or quicker.
  const referencesMs: Partial<Record<Limit['unit'], number>> = {};
  const lines = [];
  for (const { subject, what, median, best, limit, unit } of found) {
    if (unit in references) referencesMs[unit] ??= await references[unit as Reference]();
    const referenceMs = referencesMs[unit];
    const most = limit * (referenceMs ?? 1);
    const isKept = median <= most;
    if (!isKept) process.exitCode = 1;
    lines.push({
      ...{ subject, what, median: round(median), best: round(best), limit: round(most) },
      ...{ unit: referenceMs ? `ms (${limit} × ${unit})` : unit, kept: isKept },
    });
  }
  console.table(lines);
}
