import type { Figure } from './figure.ts';

/**
 * Measures everything, or what the arguments name, and fails when a limit is broken. Nothing else
 * should run meanwhile.
 */
const BENCHES: Record<string, () => Promise<{ default: () => Promise<Figure[]> }>> = {
  app: () => import('./app.ts'),
  program: () => import('./program.ts'),
  runtime: () => import('./shell.ts'),
  newTask: () => import('./newTask.ts'),
  composer: () => import('./composer.ts'),
  upload: () => import('./upload.ts'),
  models: () => import('./models.ts'),
  fold: () => import('./timeline.ts'),
  sidebar: () => import('./sidebar.ts'),
  sidebarView: () => import('./sidebarView.ts'),
  fullAccount: () => import('./fullAccount.ts'),
  projects: () => import('./projects.ts'),
  schedules: () => import('./schedules.ts'),
  account: () => import('./account.ts'),
  markdown: () => import('./markdown.ts'),
  timeline: () => import('./timelineView.ts'),
  chat: () => import('./chatPage.ts'),
  changes: () => import('./changes.ts'),
  panes: () => import('./panes.ts'),
  computer: () => import('./computer.ts'),
  preview: () => import('./preview.ts'),
  cloudDesktop: () => import('./cloudDesktop.ts'),
  memory: () => import('./memory.ts'),
};

/** What takes longer than half a minute on an idle machine, roughly. */
const MINUTES: Readonly<Record<string, number>> = { timeline: 6, chat: 2, memory: 2 };

const names = process.argv.slice(2);
const chosen = Object.entries(BENCHES).filter(([name]) => !names.length || names.includes(name));
const minutes = chosen.reduce((sum, [name]) => sum + (MINUTES[name] ?? 0.5), 0);
console.log(`This takes about ${Math.ceil(minutes)} min on an idle machine.`);

for (const [name, load] of chosen) {
  console.log(`Measuring: ${name} …`);
  const bench = await load();
  const lines = [];
  for (const { subject, what, median, best, limit, unit } of await bench.default()) {
    const isKept = median <= limit;
    if (!isKept) process.exitCode = 1;
    const [shownMedian, shownBest] = [median, best].map((value) => Number(value.toFixed(1)));
    lines.push({ subject, what, median: shownMedian, best: shownBest, limit, unit, kept: isKept });
  }
  console.table(lines);
}
