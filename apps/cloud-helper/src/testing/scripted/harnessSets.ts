type Item = [kind: string, version: string | null, status: string, minVersion: string | null];

const USUAL: readonly Item[] = [
  ['claude_code', '2.1.267', 'ok', '2.0.0'],
  ['codex', '0.164.0', 'ok', '0.154.0'],
  ['opencode', '1.19.0', 'ok', null],
  ['pi', null, 'none', '1.0.0'],
];

/** What is installed on this computer, as far as the interface is told. */
const HARNESS_SETS: Readonly<Record<string, readonly Item[]>> = {
  usual: USUAL,
  none: USUAL.map(([kind]) => [kind, null, 'none', null]),
  old: USUAL.map((item) => (item[0] === 'codex' ? ['codex', '0.149.1', 'old', '0.154.0'] : item)),
};

/** Whatever is installed: no agent runs here. */
export function scriptedHarnesses(set = 'usual') {
  const items = (HARNESS_SETS[set] ?? USUAL).map(([kind, version, status, minVersion]) => ({
    ...{ kind, version, status, minVersion, hostable: true },
    installUrl: 'https://install.example.com',
  }));
  return { items, default: items.find(({ status }) => status === 'ok')?.kind ?? null };
}
