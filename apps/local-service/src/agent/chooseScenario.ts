import type { Session } from '@qd/contracts/session.ts';
import type { Language } from '../operation.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import type { UserMessage } from './agent.ts';
import { createProjectFiles } from './projectFiles.ts';
import { talk, workOnProject } from './projectWork.ts';
import { status, type Scenario, type ScenarioEvent } from './scenario.ts';
import { commitSamples } from './scenarios/changes.ts';
import { findScenario } from './scenarios/index.ts';
import { noteCommit } from './sessionCommits.ts';

/** A whole turn for a message in a session; undefined leaves it to the agent itself. */
export type FindWork = (text: string, session: Session) => Scenario | undefined;

type Request = Pick<UserMessage, 'text' | 'attachments'>;

/** The scenario that the message names, or a turn of real work. */
export function chooseScenario(
  state: ServiceState,
  log: SessionLog,
  message: Request,
  findWork?: FindWork,
): Scenario {
  const text = textOf(message);
  return (
    findScenario(text) ?? findWork?.(text, log.session) ?? wholeTurn(realWork(state, log, message))
  );
}

/** What the agent does for any message, without the start of the turn. */
export function realWork(state: ServiceState, log: SessionLog, message: Request): Scenario {
  const project = state.projects.get(log.session.project_id ?? '');
  const text = textOf(message);
  if (!project) return talk(text);

  const files = createProjectFiles(project.localDir, {
    onCommit: (commit) => noteCommit(state, log, commit),
  });
  return /#changes\b/.test(text) ? commitSamples(files) : workOnProject(text, files);
}

/** The agent answers in the language of the message, whatever the interface speaks. */
export function languageOf(message: Request): Language {
  return /\p{Script=Han}/u.test(textOf(message)) ? 'zh' : 'en';
}

/** A message may consist of files alone. */
function textOf({ text, attachments = [] }: Request): string {
  return text?.trim() || attachments.map(({ name }) => name).join(', ');
}

async function* wholeTurn(work: Scenario): AsyncGenerator<ScenarioEvent> {
  yield status({ status: 'turn_started' });
  yield* work;
}
