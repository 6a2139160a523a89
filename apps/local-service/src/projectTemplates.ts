/*
 * Lists the kinds of new project and makes the files each begins with. `files` is called with the
 * project's name and returns whole file contents by relative path; nothing is written here.
 */
import type { Language } from './operation.ts';

interface Template {
  template: string;
  name: Record<Language, string>;
  description: Record<Language, string>;
  runtime?: string;
  /** What the project's first commit holds, by path. */
  files: (projectName: string) => Record<string, string>;
}

/**
 * Without text the result is only the heading, `# Name` and a line break; with text, a blank line
 * and the text follow.
 */
const readme = (name: string, text = '') => `# ${name}\n${text && `\n${text}\n`}`;

/** What new projects can begin with; each starts as it is. */
export const PROJECT_TEMPLATES: readonly Template[] = [
  {
    template: 'empty',
    name: { zh: '空白项目', en: 'Blank project' },
    description: { zh: '只有一个 README', en: 'Nothing but a README' },
    files: (name) => ({ 'README.md': readme(name) }),
  },
  {
    template: 'node_ts',
    name: { zh: 'Node · TypeScript', en: 'Node · TypeScript' },
    description: { zh: '带测试的 HTTP 服务', en: 'An HTTP server with a test' },
    runtime: 'node',
    // The start script is plain `node` with a file, the form that `startScript` of the preview
    // accepts, and the server reads `PORT`, by which the preview assigns a port. The files import
    // each other with the `.ts` ending because Node runs them without a build step. Escaped
    // backticks and `\${name}` stay as they are in the written file; only the README takes the
    // project's name.
    files: (name) => ({
      'README.md': readme(name, 'Start: `npm start`. Test: `npm test`.'),
      '.gitignore': 'node_modules/\n',
      'package.json': `${JSON.stringify(
        {
          private: true,
          type: 'module',
          scripts: { start: 'node src/server.ts', test: 'node --test' },
        },
        undefined,
        2,
      )}\n`,
      'src/greeting.ts': `export function greeting(name: string): string {
  return \`Hello, \${name}!\`;
}
`,
      'src/greeting.test.ts': `import assert from 'node:assert/strict';
import { test } from 'node:test';
import { greeting } from './greeting.ts';

test('greets by name', () => assert.equal(greeting('Ada'), 'Hello, Ada!'));
`,
      'src/server.ts': `import { createServer } from 'node:http';
import { greeting } from './greeting.ts';

createServer((_request, response) => response.end(greeting('world'))).listen(
  process.env.PORT ?? 3000,
);
`,
    }),
  },
  {
    template: 'python',
    name: { zh: 'Python', en: 'Python' },
    description: { zh: '带测试的命令行程序', en: 'A command line program with a test' },
    runtime: 'python',
    // `python -m unittest` finds tests by file name, `test*.py` by default, so `test_main.py` has
    // to keep its prefix. The guard in `main.py` keeps the greeting from being printed when the
    // test imports it.
    files: (name) => ({
      'README.md': readme(name, 'Start: `python main.py`. Test: `python -m unittest`.'),
      '.gitignore': '__pycache__/\n.venv/\n',
      'main.py': `def greeting(name: str) -> str:
    return f"Hello, {name}!"


if __name__ == "__main__":
    print(greeting("world"))
`,
      'test_main.py': `import unittest

from main import greeting


class GreetingTest(unittest.TestCase):
    def test_greets_by_name(self):
        self.assertEqual(greeting("Ada"), "Hello, Ada!")
`,
    }),
  },
];
