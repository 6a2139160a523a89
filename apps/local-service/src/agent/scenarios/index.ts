/*
 * Maps hash words to scripted event lists and finds the list that a message asks for. The lists
 * come from the neighbouring modules and are handed out as they are, not copied, hence the
 * readonly types. The coverage test walks the keys of this table, so a scenario counts there only
 * once it has an entry.
 */
import type { ScenarioEvent } from '../scenario.ts';
import { long, markdown, pictures, thinking } from './answers.ts';
import * as approvals from './approvals.ts';
import { endings, offline, sleep } from './endings.ts';
import { errors, fallback, faulty, hints, upgrade } from './errors.ts';
import * as notices from './notices.ts';
import { plan } from './plans.ts';
import { disconnected, exhausted, limit } from './sources.ts';
import { spawns } from './spawns.ts';
import { background, crew, subagents } from './subagents.ts';

/** What a word in the user's message plays. Messages without one get real work. */
export const SCENARIOS: Readonly<Record<string, readonly ScenarioEvent[]>> = {
  '#thinking': thinking,
  '#markdown': markdown,
  '#pictures': pictures,
  '#long': long,
  '#plan': plan,

  '#permission': approvals.permission,
  '#mail': approvals.mail,
  '#question': approvals.question,
  '#questions': approvals.questions,
  '#desktop': approvals.desktopHelp,
  '#sensitive': approvals.sensitivePath,
  '#secret': approvals.secretRequest,
  '#decided': approvals.decidedElsewhere,
  '#requests': approvals.requests,
  '#rule': approvals.rule,
  '#device': approvals.device,

  '#subagents': subagents,
  '#crew': crew,
  '#background': background,
  '#spawn': spawns,

  '#errors': errors,
  '#faulty': faulty,
  '#hints': hints,
  '#upgrade': upgrade,
  '#fallback': fallback,
  '#endings': endings,
  '#offline': offline,
  '#sleep': sleep,

  '#limit': limit,
  '#disconnected': disconnected,
  '#exhausted': exhausted,

  '#models': notices.models,
  '#moves': notices.moves,
  '#gate': notices.planGate,
  '#schedules': notices.schedules,
  '#timers': notices.timers,
  '#network': notices.network,
  '#silent': notices.silent,
};

/**
 * Returns `undefined` when the text holds no known word, which leaves the caller to treat the
 * message as an ordinary one.
 */
export function findScenario(text: string): readonly ScenarioEvent[] | undefined {
  // The first known word wins and unknown ones are passed over: "Try #foo, then #mail" finds
  // `#mail`. Letters, digits, underscores and hyphens belong to the word, so `#plan.` finds
  // `#plan` but `#plans` finds nothing. Case counts. `match` gives null when there is no hash word
  // at all, hence the `?.`.
  const word = text.match(/#[\w-]+/g)?.find((found) => Object.hasOwn(SCENARIOS, found));
  return word ? SCENARIOS[word] : undefined;
}
