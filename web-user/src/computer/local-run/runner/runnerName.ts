import type { TextPair } from '@qd/core/text.ts';

/** The settings of agents on this computer. */
export const runnerName: TextPair = { zh: '运行环境', en: 'Runtimes' };
