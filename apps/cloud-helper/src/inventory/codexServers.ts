import { readFile } from 'node:fs/promises';
import { recordOf, textOrEmpty } from '@qd/core/json.ts';
import { parse } from 'smol-toml';

/** The MCP servers in the settings of Codex, by name, as other tools configure them. */
export async function readCodexServers(file: string): Promise<Record<string, unknown>> {
  const text = await readFile(file, 'utf8').catch(() => '');
  const servers = Object.entries(recordOf(recordOf(parseToml(text)).mcp_servers));
  return Object.fromEntries(servers.map(([name, server]) => [name, configured(recordOf(server))]));
}

/** Values that it takes from the user's environment become references to variables. */
function configured(server: Record<string, unknown>): Record<string, unknown> {
  const { env, env_vars, http_headers, env_http_headers } = server;
  const passedOn = (Array.isArray(env_vars) ? env_vars : []).filter((it) => typeof it === 'string');
  const token = textOrEmpty(server.bearer_token_env_var);
  return {
    ...server,
    env: { ...recordOf(env), ...Object.fromEntries(passedOn.map((name) => [name, `\${${name}}`])) },
    headers: {
      ...recordOf(http_headers),
      ...Object.fromEntries(
        Object.entries(recordOf(env_http_headers)).map(([name, from]) => [
          name,
          `\${${String(from)}}`,
        ]),
      ),
      ...(token && { Authorization: `Bearer \${${token}}` }),
    },
  };
}

/** Undefined for a file that its tool can't read either. */
function parseToml(text: string): unknown {
  try {
    return parse(text);
  } catch {
    return undefined;
  }
}
