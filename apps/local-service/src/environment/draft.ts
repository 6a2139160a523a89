/*
 * Reads a project folder's manifests, lock files and example env files and derives a setup script,
 * a start command, a runtime label and the declared variables. Node is tried first, then Python,
 * then Go and Rust, and the first match supplies all the commands. These file reads share one
 * wrapper that adds up their length; names used in code come from a separate git search that it
 * doesn't count. The commands are only returned as text, not run here.
 */
import type { EnvDefinition, RequiredEnv } from '@qd/contracts/envDefinition.ts';
import { gitOutput } from '../agent/git.ts';
import { createProjectFiles, type ProjectFiles } from '../agent/projectFiles.ts';

export interface Draft extends Pick<EnvDefinition, 'setup' | 'start' | 'runtime'> {
  required_env: RequiredEnv[];
  /** Names that the code reads, whether or not the project declares them. */
  usedNames: string[];
  /** How much of the project was read, in characters. */
  readLength: number;
}

type Read = ProjectFiles['read'];
type Commands = Pick<Draft, 'setup' | 'start' | 'runtime'>;

const EXAMPLES = ['.env.example', '.env.sample', '.env.template'];
const SECRET_WORDS = /KEY|TOKEN|SECRET|PASSWORD|DSN|CREDENTIAL/i;
/** What one login of the team is good for serves all its projects. */
const SHARED_NAMES = /^(NPM|GITHUB)_TOKEN$/;
/** Set by the machine itself. */
const USUAL_NAMES: ReadonlySet<string> = new Set(['PORT', 'NODE_ENV', 'HOME', 'PATH', 'CI']);
/**
 * Stops before the closing quote, so that each match ends with the variable's name; namesInCode
 * relies on this.
 */
const READ_IN_CODE = String.raw`process\.env\.[A-Za-z_][A-Za-z0-9_]*|os\.(environ(\.get\(|\[)|getenv\()["'][A-Za-z_][A-Za-z0-9_]*`;

/** Finds out from a project's files how it is set up and started, and which variables it wants. */
export async function draftEnvironment(folder: string): Promise<Draft> {
  const files = createProjectFiles(folder);
  let readLength = 0;
  const read: Read = async (file) => {
    const text = await files.read(file);
    readLength += text?.length ?? 0;
    return text;
  };

  const commands =
    (await nodeCommands(read)) ?? (await pythonCommands(read)) ?? (await otherCommands(read));
  const examples = await Promise.all(EXAMPLES.map(read));
  // Promise.all keeps the order of EXAMPLES, so the first file that exists wins, even an empty
  // one. The files aren't merged, but all of them count towards readLength.
  const required_env = declaredVariables(examples.find((text) => text !== undefined));
  const usedNames = await namesInCode(folder);
  return { ...commands, required_env, usedNames, readLength };
}

async function nodeCommands(read: Read): Promise<Commands | undefined> {
  const text = await read('package.json');
  if (text === undefined) return undefined;
  const { scripts = {}, engines = {} } = parsePackage(text);
  // Takes the first run of digits: ">=18.17" gives 18, and "^20 || ^22" gives 20.
  const version = /\d+/.exec(engines.node ?? '')?.[0];
  const [program, install] = (await read('pnpm-lock.yaml'))
    ? ['pnpm', 'corepack enable\npnpm install --frozen-lockfile']
    : (await read('yarn.lock'))
      ? ['yarn', 'corepack enable\nyarn install']
      : ['npm', (await read('package-lock.json')) ? 'npm ci' : 'npm install'];
  // Prefers dev, which becomes "pnpm run dev", over start, which becomes "npm start". With
  // neither, the start command stays undefined.
  const start = ['dev', 'start'].find((name) => scripts[name]);
  return {
    runtime: version ? `Node ${version}` : 'Node',
    setup: scriptOf(install, scripts.test && `${program} test`),
    start: start && `${program} ${start === 'start' ? '' : 'run '}${start}`,
  };
}

async function pythonCommands(read: Read): Promise<Commands | undefined> {
  const requirements = await read('requirements.txt');
  const isPackage = (await read('pyproject.toml')) !== undefined;
  if (requirements === undefined && !isPackage) return undefined;
  const install =
    requirements === undefined ? 'pip install -e .' : 'pip install -r requirements.txt';
  // Compares with undefined because an empty main.py still exists.
  const main = (await read('main.py')) === undefined ? undefined : 'python main.py';
  return {
    runtime: 'Python',
    setup: scriptOf('python -m venv .venv', '. .venv/bin/activate', install),
    start: main,
  };
}

async function otherCommands(read: Read): Promise<Commands> {
  if (await read('go.mod')) {
    return { runtime: 'Go', setup: scriptOf('go mod download'), start: 'go run .' };
  }
  if (await read('Cargo.toml')) {
    return { runtime: 'Rust', setup: scriptOf('cargo fetch'), start: 'cargo run' };
  }
  return {};
}

function scriptOf(...lines: (string | undefined)[]): string {
  // Absent lines drop out first; the last empty string then gives the script its final newline.
  // With set -e, a failing install keeps the tests from running.
  return ['#!/bin/bash', 'set -e', ...lines.filter(Boolean), ''].join('\n');
}

function parsePackage(text: string): {
  scripts?: Record<string, string>;
  engines?: { node?: string };
} {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    // Somebody is in the middle of editing it.
    return {};
  }
}

/** The lines of an example file, such as `CURRENCY=EUR`. Its secrets are only ever placeholders. */
function declaredVariables(text = ''): RequiredEnv[] {
  return text.split('\n').flatMap((line): RequiredEnv[] => {
    // Blank lines and comments don't match and yield no name. `export CURRENCY="EUR"` gives
    // CURRENCY and, once the matching quotes are stripped below, EUR.
    const [, name, value = ''] = /^(?:export\s+)?([A-Za-z_]\w*)=(.*)$/.exec(line.trim()) ?? [];
    if (!name) return [];
    const sensitive = SECRET_WORDS.test(name);
    const suggested_value = value.replace(/^(["'])(.*)\1$/, '$2');
    return [
      {
        name,
        sensitive,
        scope_hint: SHARED_NAMES.test(name) ? 'workspace' : 'project',
        ...(!sensitive && suggested_value && { suggested_value }),
      },
    ];
  });
}

async function namesInCode(folder: string): Promise<string[]> {
  const search = ['grep', '--untracked', '-hIoE', READ_IN_CODE];
  // Git ends with 1 when nothing is found.
  const found = await gitOutput(folder, search).catch(() => '');
  // Each line is one bare match: `os.getenv("API_URL` yields API_URL. A failed search gives one
  // empty line and so no names.
  const names = found.split('\n').flatMap((line) => /\w+$/.exec(line)?.[0] ?? []);
  return [...new Set(names)].filter((name) => !USUAL_NAMES.has(name));
}
