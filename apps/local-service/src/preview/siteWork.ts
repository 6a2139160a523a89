/*
 * Turns a chat message about a development server into the events of an agent's turn.
 * `findSiteWork` picks one of the generators, which yields `turn_started`, shows a command as a
 * tool call, does the work through `servers` and ends with a text. Serving, trials and restarts
 * all start their server through `run`. The commands are only shown; no shell runs them.
 */
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { createProjectFiles } from '../agent/projectFiles.ts';
import {
  say,
  status,
  type Scenario,
  type ScenarioEvent,
  type TextPair,
} from '../agent/scenario.ts';
import type { Project } from '../state.ts';
import { previewLink } from './previewLink.ts';
import type { Launch, SiteServers } from './siteServers.ts';

export interface SiteWorkOptions {
  servers: SiteServers;
  project: Project;
  sessionId?: string;
}

const TRIALS = ['slow', 'noframe', 'redirect'];
/** As the preview panel asks for it. */
const RESTART_REQUEST = /端口 (\d+) 没有在监听|nothing is listening on port (\d+)/;

/** What the agent does with a project's development servers, when the message is about them. */
export function findSiteWork(text: string, options: SiteWorkOptions): Scenario | undefined {
  // Each language has its own group, and only one of them is filled. "nothing is listening on port
  // 3000" gives `undefined` and `'3000'`, from which `find(Boolean)` takes the second.
  const port = RESTART_REQUEST.exec(text)?.slice(1).find(Boolean);
  if (port) return restart(Number(port), options);
  // Whole tags are compared, so `#served` doesn't count as `#serve`. With several tags, `#serve`
  // wins over `#crash`, and both win over the trials, which go by their order in `TRIALS`.
  const words: readonly string[] = text.match(/#\w+/g) ?? [];
  if (words.includes('#serve')) return serve(options);
  if (words.includes('#crash')) return crash(options);
  const trial = TRIALS.find((name) => words.includes(`#${name}`));
  return trial === undefined ? undefined : serveTrial(trial, options);
}

async function* serve(options: SiteWorkOptions): AsyncGenerator<ScenarioEvent> {
  yield status({ status: 'turn_started' });
  const launch = await startScript(options);
  if (!launch) return yield say(texts.noScript);
  const { servers, project } = options;
  // A server counts as the same one when it was started with the same script and arguments, so
  // asking twice doesn't start a second. One without a known launch never matches.
  const running = servers.of(project.project_id).find(({ port }) => {
    const { script } = servers.launchOf(project.project_id, port) ?? {};
    return script?.join(' ') === launch.script.join(' ');
  });
  if (running) yield say(texts.running(project, running.port));
  else yield* run(launch, options);
}

async function* serveTrial(name: string, options: SiteWorkOptions): AsyncGenerator<ScenarioEvent> {
  yield status({ status: 'turn_started' });
  // The name becomes the script's first argument, by which `trialSite.ts` chooses what to serve.
  const script = [fileURLToPath(new URL('trialSite.ts', import.meta.url)), name];
  yield* run(launchOf(script, options), options);
}

async function* restart(port: number, options: SiteWorkOptions): AsyncGenerator<ScenarioEvent> {
  const { servers, project } = options;
  yield status({ status: 'turn_started' });
  yield started('check', `curl --head http://localhost:${port}`);
  // The answer comes from the record of open ports, and only a port of this very project counts.
  const isOpen = servers.has(project.project_id, port);
  yield finished('check', isOpen ? 'Connected' : 'Connection refused');
  if (isOpen) return yield say(texts.stillOpen(port));

  // The launch is remembered after its server has ended, so a trial comes back as a trial; the
  // project's start script is the fallback. The port is passed on, since the preview waits at that
  // address, and `start` then doesn't move to another one when it is taken.
  const launch = servers.launchOf(project.project_id, port) ?? (await startScript(options));
  if (launch) yield* run(launch, options, port);
  else yield say(texts.noScript);
}

async function* crash({ servers, project }: SiteWorkOptions): AsyncGenerator<ScenarioEvent> {
  yield status({ status: 'turn_started' });
  // The server that opened last is ended, but only among those with a session; one that somebody
  // runs by themselves may have none.
  const last = servers.of(project.project_id).findLast(({ sessionId }) => sessionId);
  if (!last) return yield say(texts.noServer);
  yield started('stop', `kill -9 ${last.pid}`);
  // `stop` waits until the process has closed, so the tool call finishes only after that.
  await servers.stop(last.port);
  yield finished('stop', '');
  yield say(texts.stopped(last.port));
}

async function* run(
  launch: Launch,
  { servers, project }: SiteWorkOptions,
  wantedPort?: number,
): AsyncGenerator<ScenarioEvent> {
  // Only base names are shown: `src/server.ts` becomes `node server.ts`, and a trial's long path
  // shrinks likewise.
  yield started('serve', `node ${launch.script.map((part) => path.basename(part)).join(' ')}`);
  const result = await servers.start(launch, wantedPort);
  // Without a port, the result holds what the script said before it ended, or why it couldn't be
  // started.
  if (!('port' in result)) {
    yield finished('serve', result.output);
    return yield say(texts.notStarted);
  }
  // This is the port the server reported, which need not be the wanted one if the script ignores
  // `PORT`.
  const { port } = result;
  yield finished('serve', `http://localhost:${port}`);
  yield say(texts.running(project, port));
}

/** The project's own start script, when that is one for Node. */
export async function startScript(
  options: Pick<SiteWorkOptions, 'project' | 'sessionId'>,
): Promise<Launch | undefined> {
  // A project without a `package.json` is treated like one without scripts.
  const text = await createProjectFiles(options.project.localDir).read('package.json');
  const { scripts } = JSON.parse(text ?? '{}') as { scripts?: { start?: string } };
  // `node src/server.ts` gives the program `node` and the script `['src/server.ts']`. `npm run
  // dev` and a bare `node` give no launch. The text is split at spaces alone, so quotes have no
  // meaning here.
  const [program, ...script] = scripts?.start?.trim().split(/\s+/) ?? [];
  return program === 'node' && script.length > 0 ? launchOf(script, options) : undefined;
}

function launchOf(
  script: string[],
  { project, sessionId }: Pick<SiteWorkOptions, 'project' | 'sessionId'>,
): Launch {
  return { projectId: project.project_id, sessionId, folder: project.localDir, script };
}

function started(id: string, command: string): ScenarioEvent {
  // Spreading `false` adds nothing, so only the server's command is marked as running in the
  // background.
  const input = { command, ...(id === 'serve' && { run_in_background: true }) };
  return { type: 'tool', payload: { tool_call_id: id, tool: 'Bash', phase: 'started', input } };
}

/**
 * The id has to be the one given to `started`, which ties both phases to one tool call.
 */
function finished(id: string, output: string): ScenarioEvent {
  return { type: 'tool', payload: { tool_call_id: id, tool: 'Bash', phase: 'finished', output } };
}

const texts = {
  running: ({ project_id, name }: Project, port: number): TextPair => {
    const link = previewLink(project_id, port);
    const card = `[${name}](${previewLink(project_id, port, name)})`;
    return {
      zh: `网站已经在后台运行：${link}\n\n地址是 http://localhost:${port} 。\n\n${card}`,
      en: `The site is running in the background: ${link}\n\nIts address is http://localhost:${port}.\n\n${card}`,
    };
  },
  noScript: {
    zh: '这个项目没有能启动网站的 `start` 脚本。要我写一个吗？',
    en: 'This project has no `start` script that runs a site. Shall I write one?',
  },
  notStarted: {
    zh: '启动命令已经结束，没有监听任何端口。输出在上面的命令里。',
    en: 'The start command ended without listening on any port. Its output is in the command above.',
  },
  noServer: {
    zh: '这个项目没有正在运行的开发服务器。',
    en: 'No dev server of this project is running.',
  },
  stopped: (port: number): TextPair => ({
    zh: `端口 ${port} 上的开发服务器已经停止。`,
    en: `The dev server on port ${port} has stopped.`,
  }),
  stillOpen: (port: number): TextPair => ({
    zh: `端口 ${port} 上的服务还在运行，不用重启。刷新预览再试一次。`,
    en: `The server on port ${port} is still running, so I left it alone. Reload the preview to try again.`,
  }),
};
