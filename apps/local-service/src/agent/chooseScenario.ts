import type { Session } from '@qd/contracts/session.ts';
import type { Language } from '../operation.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import type { UserMessage } from './agent.ts';
import { workOnMachine, type MachineWorkOptions } from './machineWork.ts';
import { createProjectFiles } from './projectFiles.ts';
import { talk, workOnProject } from './projectWork.ts';
import { scriptOf, status, type Scenario } from './scenario.ts';
import { commitSamples } from './scenarios/changes.ts';
import { findScenario } from './scenarios/index.ts';
import { textOf } from './messageText.ts';
import { noteCommit } from './sessionCommits.ts';

/** A whole turn for a message in a session; undefined leaves it to the agent itself. */
export type FindWork = (text: string, session: Session) => Scenario | undefined;

type Message = Pick<UserMessage, 'text' | 'attachments'>;

export interface ScenarioChoice extends Pick<MachineWorkOptions, 'links' | 'sleep'> {
  state: ServiceState;
  /** Work of another kind than reading and noting, when the message asks for it. */
  findWork?: FindWork;
}

/** The scenario that the message names, or a turn of real work. */
export function chooseScenario(
  choice: ScenarioChoice,
  log: SessionLog,
  message: Message,
): Scenario {
  const text = textOf(message);
  const scripted = findScenario(text);
  if (scripted) return scripted;
  // A development server of the project runs where the service is.
  const found = runsOnMachine(log) ? undefined : choice.findWork?.(text, log.session);
  return found ?? wholeTurn(realWork(choice, log, message));
}

/** What the agent does for any message, without the start of the turn. */
export function realWork(choice: ScenarioChoice, log: SessionLog, message: Message): Scenario {
  const { state } = choice;
  const text = textOf(message);
  if (runsOnMachine(log)) return workOnMachine(text, { ...choice, log });
  const project = state.projects.get(log.session.project_id ?? '');
  if (!project) return talk(text);

  const files = createProjectFiles(project.localDir, {
    onCommit: (commit) => noteCommit(state, log, commit),
  });
  return /#changes\b/.test(text) ? commitSamples(files) : workOnProject(text, files);
}

/** Whether the tools of a session run on one of the user's machines. */
function runsOnMachine({ session }: SessionLog): boolean {
  return session.tool_exec_site === 'local_device';
}

/** The agent answers in the language of the message, whatever the interface speaks. */
export function languageOf(message: Message): Language {
  return /\p{Script=Han}/u.test(textOf(message)) ? 'zh' : 'en';
}

function wholeTurn(work: Scenario): Scenario {
  return async function* (signal) {
    yield status({ status: 'turn_started' });
    yield* scriptOf(work, signal);
  };
}
