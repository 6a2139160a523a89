/** The user's languages, best first, as in "zh-CN". */
export function preferredLanguages(env: NodeJS.ProcessEnv = process.env): string[] {
  const posix = [...(env.LANGUAGE ?? '').split(':'), posixLocale(env)]
    .map(toTag)
    .filter((tag) => tag !== '');
  return [...new Set(posix.length > 0 ? posix : [systemLocale()])];
}

export function countryCode(env: NodeJS.ProcessEnv = process.env): string {
  const tag = toTag(posixLocale(env)) || systemLocale();
  return new Intl.Locale(tag).region ?? '';
}

function posixLocale(env: NodeJS.ProcessEnv): string {
  return [env.LC_ALL, env.LC_MESSAGES, env.LANG].find(Boolean) ?? '';
}

function systemLocale(): string {
  // The start waits for it: formats would load 13 ms worth of data first.
  return new Intl.PluralRules().resolvedOptions().locale;
}

/** "zh_CN.UTF-8" becomes "zh-CN"; "C" and "POSIX" name no language. */
function toTag(locale: string): string {
  const tag = locale.replace(/[.@].*$/, '').replaceAll('_', '-');
  return /^[a-z]{2,3}(-|$)/.test(tag) ? tag : '';
}
