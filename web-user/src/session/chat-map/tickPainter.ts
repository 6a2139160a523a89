import { joinUndos } from '@qd/core/undos.ts';
import type { TurnRange } from './turnLocator.ts';

// The map's ticks on two layers: all of them as they are, and above it all of them as if in view, cut
// down to those that are. Scrolling so only moves the cut. Each turn has a tick, but in a long chat
// neighbours share one: closer together, they would run into a bar.

export interface Tick {
  isMarked: boolean;
  isWaiting: boolean;
}

/** Sizes in pixels; the style sheet has the first. */
const CHAT_MAP_WIDTH = 42;
const TICK_X = 6;
const TICK_MIN = 10;
const TICK_MAX = 30;
const TICK_THICK = 1.5;
const TICK_THICK_HOVER = 2;
/** Of the wave around the pointer, in turns. */
const WAVE_SIGMA = 1.4;
export const CHAT_MAP_PITCH = 10;
const MIN_PITCH = 7;

const LOOKS = {
  base: { alpha: 0.6, color: 'var(--tvc-text-quaternary)' },
  in: { alpha: 0.9, color: 'var(--tvc-text-secondary)' },
  mark: { alpha: 1, color: 'var(--tvc-accent-text)' },
  wait: { alpha: 1, color: 'var(--tvc-orange, #e0670a)' },
  hover: { alpha: 1, color: 'var(--tvc-text-primary)' },
};
type Look = keyof typeof LOOKS;
type Palette = Record<Look, string>;

/** Where the pointer or the focus is. */
export interface TickPointer {
  y: number;
  /** Of the turn there, or -1. */
  index: number;
}

export interface TickPainter {
  /** One for each turn. */
  setTicks: (ticks: readonly Tick[]) => void;
  setRange: (range: TurnRange | null) => void;
  setPointer: (pointer: TickPointer | null) => void;
  range: () => TurnRange | null;
  /** The turn at this height, or -1. */
  indexAt: (y: number) => number;
  /** The middle of a turn's tick. */
  centerOf: (index: number) => number;
  /** Draws on these canvases, and follows their size, the theme and the resolution. Returns the end. */
  attach: (base: HTMLCanvasElement, inView: HTMLCanvasElement) => () => void;
}

export function createTickPainter(): TickPainter {
  let layers: { base: HTMLCanvasElement; inView: HTMLCanvasElement } | undefined;
  let turns: readonly Tick[] = [];
  /** What is drawn of them. */
  let ticks: readonly Tick[] = [];
  let range: TurnRange | null = null;
  let pointer: TickPointer | null = null;
  let palette: Palette | undefined;
  let height = 0;

  const pitchOf = ({ length }: readonly Tick[]) => (length > 0 ? height / length : CHAT_MAP_PITCH);
  const centerOf = (turn: number) => pitchOf(turns) * (turn + 0.5);
  const tickOf = (turn: number) => Math.floor(centerOf(turn) / pitchOf(ticks));

  function layOut(): void {
    height = layers?.base.clientHeight ?? 0;
    if (!layers || height === 0) return;
    palette ??= readPalette(layers.base);
    ticks = shareTicks(turns, Math.floor(height / MIN_PITCH));
    for (const canvas of Object.values(layers)) {
      const width = Math.max(1, Math.round(CHAT_MAP_WIDTH * devicePixelRatio));
      const tall = Math.max(1, Math.round(height * devicePixelRatio));
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== tall) canvas.height = tall;
    }
    draw(layers.inView, null, [0, turns.length - 1]);
    update();
  }

  /** After all that changes with the pointer or by scrolling. */
  function update(): void {
    if (!layers) return;
    const { base, inView } = layers;
    draw(base, pointer, pointer ? range : null);
    const [first, last] = (range ?? [0, -1]).map(tickOf) as [number, number];
    const isCut = range !== null && !pointer;
    const pitch = pitchOf(ticks);
    const top = (first * pitch).toFixed(2);
    const bottom = Math.max(0, height - (last + 1) * pitch).toFixed(2);
    inView.style.clipPath = isCut ? `inset(${top}px 0 ${bottom}px 0)` : 'inset(0 0 100% 0)';
  }

  function draw(canvas: HTMLCanvasElement, at: TickPointer | null, bright: TurnRange | null): void {
    const context = canvas.getContext('2d');
    if (!context || !palette) return;
    context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
    context.clearRect(0, 0, CHAT_MAP_WIDTH, height);
    const pitch = pitchOf(ticks);
    const hovered = at && tickOf(at.index);
    const [first, last] = (bright ?? [0, -1]).map(tickOf) as [number, number];
    for (const [index, tick] of ticks.entries()) {
      const isHovered = index === hovered;
      const look = lookOf(tick, isHovered, index >= first && index <= last);
      const y = pitch * (index + 0.5);
      const swell = at ? Math.exp(-(((at.y - y) / pitch) ** 2) / (2 * WAVE_SIGMA ** 2)) : 0;
      const thick = isHovered ? TICK_THICK_HOVER : TICK_THICK;
      context.globalAlpha = swell > 0.02 ? Math.min(1, 0.6 + 0.6 * swell) : LOOKS[look].alpha;
      context.fillStyle = palette[look];
      context.beginPath();
      context.roundRect(TICK_X, y - thick / 2, TICK_MIN + (TICK_MAX - TICK_MIN) * swell, thick, 1);
      context.fill();
    }
    context.globalAlpha = 1;
  }

  function followTheme(): () => void {
    const repaint = () => {
      palette = undefined;
      layOut();
    };
    const observer = new MutationObserver(repaint);
    const attributeFilter = ['data-theme', 'data-palette'];
    observer.observe(document.documentElement, { attributes: true, attributeFilter });
    const dark = matchMedia('(prefers-color-scheme: dark)');
    dark.addEventListener('change', repaint);
    return () => {
      observer.disconnect();
      dark.removeEventListener('change', repaint);
    };
  }

  return {
    setTicks(newTicks) {
      turns = newTicks;
      layOut();
    },
    setRange(newRange) {
      if (newRange?.[0] === range?.[0] && newRange?.[1] === range?.[1]) return;
      range = newRange;
      update();
    },
    setPointer(newPointer) {
      if (!pointer && !newPointer) return;
      pointer = newPointer;
      update();
    },
    range: () => range,
    indexAt(y) {
      const index = Math.floor(y / pitchOf(turns));
      return index in turns ? index : -1;
    },
    centerOf,
    attach(base, inView) {
      layers = { base, inView };
      layOut();
      const observer = new ResizeObserver(layOut);
      observer.observe(base);
      const stop = joinUndos([followTheme(), followResolution(layOut)]);
      return () => {
        observer.disconnect();
        stop();
        layers = undefined;
      };
    },
  };
}

/** As many ticks as there is room for. Each that is shared shows what holds for any of its turns. */
function shareTicks(turns: readonly Tick[], room: number): readonly Tick[] {
  if (turns.length <= room) return turns;
  const count = Math.max(1, room);
  const startOf = (tick: number) => Math.ceil((tick * turns.length) / count - 0.5);
  return Array.from({ length: count }, (_, tick) => {
    const shared = turns.slice(startOf(tick), startOf(tick + 1));
    return {
      isMarked: shared.some(({ isMarked }) => isMarked),
      isWaiting: shared.some(({ isWaiting }) => isWaiting),
    };
  });
}

function lookOf({ isMarked, isWaiting }: Tick, isHovered: boolean, isBright: boolean): Look {
  if (isHovered) return 'hover';
  if (isWaiting) return 'wait';
  if (isMarked) return 'mark';
  return isBright ? 'in' : 'base';
}

/** A canvas takes no names of colours, so an element has to tell what they stand for now. */
function readPalette(probe: HTMLElement): Palette {
  const entries = Object.entries(LOOKS).map(([look, { color }]) => {
    probe.style.color = color;
    return [look, getComputedStyle(probe).color || '#888'];
  });
  probe.style.color = '';
  return Object.fromEntries(entries) as Palette;
}

/** Calls back when the window comes to a screen with other pixels, or is zoomed. */
function followResolution(onChange: () => void): () => void {
  let stop = () => {};
  function watch(): void {
    // A query holds for one ratio only.
    const query = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    const changed = () => {
      watch();
      onChange();
    };
    query.addEventListener('change', changed, { once: true });
    stop = () => query.removeEventListener('change', changed);
  }
  watch();
  return () => stop();
}
