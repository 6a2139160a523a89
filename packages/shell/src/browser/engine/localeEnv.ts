/**
 * The environment with a locale in which the browser reads paths as UTF-8. In any other one it opens no
 * profile whose path has letters outside ASCII. The language of its texts stays.
 */
export function withUtf8(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = env;
  if (/utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')) return env;
  return { ...env, LC_ALL: undefined, LC_CTYPE: 'C.UTF-8', LANG: LC_ALL || LANG };
}
