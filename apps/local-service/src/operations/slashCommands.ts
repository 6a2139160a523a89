/*
 * Lists the slash commands that can be offered where a message is being written. The request is
 * first reduced to a `Place`, from a session or from the choices of a new task, so that the rest
 * needn't know which it was. Workspace and project decide whether an added command is listed at
 * all; harness and machine only decide whether it is marked unavailable, with a reason. Built-in
 * commands follow the added ones and are available everywhere.
 */
import type { ListSlashCommandsResponse, SlashCommand } from '@qd/contracts/slashCommand.ts';
import {
  owns,
  projectOf,
  ServiceError,
  sessionOf,
  type CallContext,
  type Language,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readText } from '../params.ts';
import { defineTable } from '../state.ts';

/** A command that somebody added, and where it can be used. */
export interface AddedCommand {
  name: string;
  description: { zh: string; en: string };
  args_hint?: string;
  kind: 'skill' | 'mcp' | 'command';
  version?: string;
  workspace_id: string;
  /** Absent for one that the whole workspace shares. */
  project_id?: string;
  /** Lives on this computer alone. */
  machine_id?: string;
  machine_name?: string;
  /** Only this agent understands it. */
  harness?: string;
  /** Tells its commands only once a session runs. */
  needs_session?: boolean;
  /** What stands in its way everywhere. */
  unavailable_reason?: string;
}

export const addedCommands = defineTable<AddedCommand>('slash-commands');

/** Where a message would be written: in a session, or in a new task with these choices. */
interface Place {
  workspace_id: string | undefined;
  project_id: string | undefined;
  harness: string | undefined;
  machine_id: string | undefined;
  hasSession: boolean;
}

/** What every agent knows. */
const BUILT_IN = [
  {
    name: 'compact',
    description: {
      zh: '压缩上文，给后面的对话腾出空间',
      en: 'Shorten the chat so far to make room',
    },
    args_hint: '[保留什么]',
  },
  {
    name: 'review',
    description: { zh: '检查还没提交的改动', en: 'Review the changes that aren’t committed' },
  },
  {
    name: 'explain',
    description: { zh: '讲解一个文件或一段代码', en: 'Explain a file or a piece of code' },
    args_hint: '<文件>',
  },
  {
    name: 'plan',
    description: { zh: '先列计划，确认后再动手', en: 'Make a plan first and wait for your word' },
  },
];

export const slashCommandHandlers = {
  'session.ListSlashCommands'(params, context): ListSlashCommandsResponse {
    const place = placeOf(params, context);
    // Any language but `en`, and none at all, falls back to Chinese.
    const language = readText(params, 'lang') === 'en' ? 'en' : 'zh';
    // A command tied to a project shows only in that project. A place without a project gets just
    // those that the workspace shares.
    const added = [...addedCommands(context.state).values()].filter(
      ({ workspace_id, project_id }) =>
        workspace_id === place.workspace_id &&
        (project_id === undefined || project_id === place.project_id),
    );
    return {
      commands: [
        ...added.map((command) => addedCommand(command, place, language)),
        ...BUILT_IN.map(({ description, ...command }) => ({
          ...command,
          description: description[language],
          insert_text: `/${command.name} `,
          available: true,
          source: 'builtin',
          kind: 'builtin',
        })),
      ],
    };
  },
} satisfies OperationHandlers;

function addedCommand(command: AddedCommand, place: Place, language: Language): SlashCommand {
  const { name, description, args_hint, kind, version, project_id, machine_id } = command;
  // The command's own reason holds everywhere, so it goes before anything the place could add.
  const unavailable_reason = command.unavailable_reason ?? reasonAt(command, place);
  // A command that needs a session is still listed without one, but has no `insert_text`;
  // `available` doesn't depend on this.
  const isKnown = !command.needs_session || place.hasSession;
  return {
    name,
    description: description[language],
    args_hint,
    kind,
    version,
    available: unavailable_reason === undefined,
    unavailable_reason,
    ...(isKnown && { insert_text: `/${name} ` }),
    source: machine_id ? 'exec_machine' : project_id ? 'project' : 'cloud',
    source_machine_name: command.machine_name,
  };
}

/**
 * The harness is checked first, so a command that fails on both counts reports
 * `harness_unsupported`. A place that names no harness or machine fails the check of any command
 * bound to one.
 */
function reasonAt({ harness, machine_id }: AddedCommand, place: Place): string | undefined {
  if (harness && harness !== place.harness) return 'harness_unsupported';
  const isElsewhere = machine_id !== undefined && machine_id !== place.machine_id;
  return isElsewhere ? 'machine_item_not_local_exec' : undefined;
}

function placeOf(params: Params, context: CallContext): Place {
  // A session settles everything: other choices in the same request are ignored in favour of what
  // the session itself holds.
  if (readText(params, 'session_id')) {
    const { session } = sessionOf(params, context);
    const { workspace_id, project_id, harness, exec_machine_id: machine_id } = session;
    return { workspace_id, project_id, harness, machine_id, hasSession: true };
  }
  // A project can stand in for the workspace: with only `project_id` given, the workspace is read
  // from the project. An explicit `workspace_id` goes first.
  const project = readText(params, 'project_id') ? projectOf(params, context) : undefined;
  const workspace_id = readText(params, 'workspace_id') ?? project?.workspace_id;
  // The workspace may still be undefined here, when the request names neither it nor a project.
  // That ends as NOT_FOUND, like a workspace of somebody else.
  if (!owns(context, workspace_id)) throw new ServiceError('NOT_FOUND');
  return {
    workspace_id,
    project_id: project?.project_id,
    harness: readText(params, 'harness'),
    machine_id: readText(params, 'exec_machine_id'),
    hasSession: false,
  };
}
