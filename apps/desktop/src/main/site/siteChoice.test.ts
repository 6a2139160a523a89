import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { createFileSiteMemory, mainlandHint, resolveSite } from './siteChoice.ts';
import type { ProbeResult } from './siteProbe.ts';
import type { Site, SiteId, Sites } from './site.ts';

const site = (id: SiteId): Site => ({
  id,
  apiBase: `https://${id}.test`,
  gatewayBase: `https://${id}.test/gateway`,
  consoleBase: `https://${id}.test/console`,
  updateBase: '',
});
const sites: Sites = { primary: site('primary'), fallback: site('fallback') };

/** "ok", a country, or the error of a site that doesn't answer. */
function resultOf(answer: string): ProbeResult {
  if (answer === 'ok') return { ok: true };
  return /^[A-Z]{2}$/.test(answer) ? { ok: true, country: answer } : { ok: false, error: answer };
}

interface Case {
  why: string;
  remembered?: SiteId;
  mainland?: boolean;
  primary?: string;
  fallback?: string;
  chosen: `${SiteId} ${'probe' | 'geo' | 'unreachable'}`;
  probed: SiteId[];
}

it.each<Case>([
  {
    why: 'a first run in mainland China',
    mainland: true,
    fallback: 'CN',
    chosen: 'fallback geo',
    probed: ['fallback'],
  },
  {
    why: 'a first run elsewhere',
    fallback: 'US',
    primary: 'ok',
    chosen: 'primary geo',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'a first run whose country nobody tells',
    fallback: 'ok',
    primary: 'ok',
    chosen: 'primary probe',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'a first run whose country only the primary site tells',
    fallback: 'ok',
    primary: 'CN',
    chosen: 'fallback probe',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'a first run with the fallback site down',
    fallback: 'timeout',
    primary: 'ok',
    chosen: 'primary probe',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'a usual start abroad',
    remembered: 'primary',
    primary: 'US',
    chosen: 'primary probe',
    probed: ['primary'],
  },
  {
    why: 'a usual start in mainland China',
    remembered: 'fallback',
    fallback: 'ok',
    chosen: 'fallback probe',
    probed: ['fallback'],
  },
  {
    why: 'a move out of mainland China',
    remembered: 'fallback',
    fallback: 'DE',
    primary: 'DE',
    chosen: 'primary geo',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'a move out, with the primary site down',
    remembered: 'fallback',
    fallback: 'DE',
    primary: 'http 503',
    chosen: 'fallback geo',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'a move to mainland China',
    remembered: 'primary',
    primary: 'CN',
    fallback: 'CN',
    chosen: 'fallback geo',
    probed: ['primary', 'fallback'],
  },
  {
    why: 'sites that disagree about the country',
    remembered: 'primary',
    primary: 'CN',
    fallback: 'HK',
    chosen: 'primary geo',
    probed: ['primary', 'fallback'],
  },
  {
    why: 'the primary site being blocked',
    remembered: 'primary',
    primary: 'timeout',
    fallback: 'ok',
    chosen: 'fallback probe',
    probed: ['primary', 'fallback'],
  },
  {
    why: 'no network, and nothing remembered',
    chosen: 'fallback unreachable',
    probed: ['fallback', 'primary'],
  },
  {
    why: 'no network after a start abroad',
    remembered: 'primary',
    chosen: 'primary unreachable',
    probed: ['primary', 'fallback'],
  },
])(
  'chooses $chosen for $why',
  async ({ remembered, mainland = false, chosen, probed, ...answers }) => {
    const save = vi.fn(async () => {});
    const resolution = await resolveSite({
      sites,
      mainland,
      memory: { load: async () => remembered ?? null, save },
      probe: async ({ id }) => resultOf(answers[id] ?? 'fetch failed'),
    });

    const [id, reason] = chosen.split(' ');
    expect(resolution).toMatchObject({ site: { id }, reason, probed });
    expect(save.mock.calls).toEqual(reason === 'unreachable' ? [] : [[id]]);
  },
);

it('tells what it saw, and doesn’t mind a memory that can’t be written', async () => {
  const lines: string[] = [];
  const full = Object.assign(new Error('no space left'), { code: 'ENOSPC' });
  const resolution = await resolveSite({
    sites,
    mainland: true,
    memory: { load: async () => null, save: () => Promise.reject(full) },
    probe: async ({ id }) => resultOf(id === 'fallback' ? 'DE' : 'http 500'),
    log: (line) => lines.push(line),
  });
  expect(resolution).toMatchObject({
    trace: ['fallback=ok/DE', 'primary=http 500'],
    country: 'DE',
  });
  expect(lines).toEqual(['[site] 记住站点失败：ENOSPC']);
});

it('gives the first probe 3 s and all of them 8', async () => {
  let nowMs = 1_000;
  const deadlines: number[] = [];
  await resolveSite({
    sites,
    mainland: false,
    memory: { load: async () => null, save: async () => {} },
    probe: async (_site, deadlineMs) => {
      deadlines.push(deadlineMs);
      nowMs = deadlineMs;
      return { ok: false, error: 'timeout' };
    },
    now: () => nowMs,
  });
  expect(deadlines).toEqual([4_000, 9_000]);
});

it('asks nobody when the build has one site', async () => {
  const probe = vi.fn();
  const memory = { load: vi.fn(), save: vi.fn() };
  const only = { primary: sites.primary, fallback: null };
  const resolution = await resolveSite({ sites: only, mainland: true, memory, probe });
  expect(resolution).toMatchObject({ site: sites.primary, reason: 'single', probed: [] });
  expect([probe, memory.load, memory.save].map((call) => call.mock.calls)).toEqual([[], [], []]);
});

it('remembers the site over a restart, and ignores a memory it doesn’t know', async () => {
  const dir = await mkdtemp(path.join(tmpdir(), 'qd-site-'));
  const file = path.join(dir, 'site.json');
  await createFileSiteMemory(file).save('fallback');
  expect(await createFileSiteMemory(file).load()).toBe('fallback');
  await writeFile(file, '{"site":"third"}');
  expect(await createFileSiteMemory(file).load()).toBeNull();
  await rm(dir, { recursive: true });
});

describe('the hint of mainland China', () => {
  const abroad = {
    timeZone: 'Europe/Berlin',
    countryCode: '',
    languages: [],
    utcOffsetMinutes: 60,
  };
  it.each([
    { system: { timeZone: 'Asia/Urumqi' }, isHint: true },
    { system: { countryCode: 'cn', utcOffsetMinutes: 480 }, isHint: true },
    { system: { languages: ['zh-Hans-CN', 'en-US'], utcOffsetMinutes: 480 }, isHint: true },
    { system: { languages: ['en-US', 'zh-CN'], utcOffsetMinutes: 480 }, isHint: false },
    { system: { countryCode: 'SG', languages: ['zh-CN'], utcOffsetMinutes: 480 }, isHint: false },
    { system: { countryCode: 'CN', utcOffsetMinutes: 540 }, isHint: false },
  ])('$system gives $isHint', ({ system, isHint }) => {
    expect(mainlandHint({ ...abroad, ...system })).toBe(isHint);
  });
});
