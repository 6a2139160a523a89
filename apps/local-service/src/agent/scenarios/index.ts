import type { ScenarioEvent } from '../scenario.ts';

/** Which scenario a word in the user's message plays. Other messages get real work. */
export const SCENARIOS: Readonly<Record<string, readonly ScenarioEvent[]>> = {};

export function findScenario(text: string): readonly ScenarioEvent[] | undefined {
  const word = text.match(/#[\w-]+/g)?.find((found) => Object.hasOwn(SCENARIOS, found));
  return word ? SCENARIOS[word] : undefined;
}
