import type { ReactNode } from 'react';
import type { SubagentColor } from './subagentPalette.ts';

/** `main` stands for the session's own agent. */
export type SubagentGlyphName = SubagentColor | 'main';

// Classes say how a shape is drawn: s as a line, h as a hole, hs as a line cut out, t as a halo,
// o as an outline. All others are filled.
const GLYPHS: Record<SubagentGlyphName, ReactNode> = {
  main: (
    <>
      <circle className="s" cx="12" cy="12" r="9.5" />
      <circle cx="12" cy="12" r="4.2" />
    </>
  ),
  coral: (
    <>
      <circle cx="12" cy="6.7" r="4.7" />
      <circle cx="17.3" cy="12" r="4.7" />
      <circle cx="12" cy="17.3" r="4.7" />
      <circle cx="6.7" cy="12" r="4.7" />
      <circle className="h" cx="12" cy="12" r="2.5" />
    </>
  ),
  lagoon: (
    <>
      <circle className="t" cx="12" cy="12" r="10.5" />
      <circle className="s" cx="12" cy="12" r="9.5" />
      <circle className="s" cx="12" cy="12" r="5.4" />
      <circle cx="12" cy="12" r="1.9" />
    </>
  ),
  iris: (
    <>
      <circle cx="12" cy="12" r="10.5" />
      <path className="hs" d="M12 1.5v21M1.5 12h21" />
      <circle className="hs" cx="12" cy="12" r="4.3" />
    </>
  ),
  lime: [0, 45, 90, 135, 180, 225, 270, 315].map((turn) => (
    <rect
      key={turn}
      x="10.3"
      y="1.2"
      width="3.4"
      height="8.6"
      rx="1.7"
      transform={`rotate(${turn} 12 12)`}
    />
  )),
  amber: (
    <>
      <polygon points="12,1.8 20.8,6.9 20.8,17.1 12,22.2 3.2,17.1 3.2,6.9" />
      <polygon className="h" points="12,7.4 16,9.7 16,14.3 12,16.6 8,14.3 8,9.7" />
    </>
  ),
  sky: (
    <>
      <rect x="2.5" y="2.5" width="8.5" height="8.5" rx="2.6" />
      <rect x="13" y="13" width="8.5" height="8.5" rx="2.6" />
      <rect className="o" x="13" y="2.5" width="8.5" height="8.5" rx="4.25" />
      <rect className="o" x="2.5" y="13" width="8.5" height="8.5" rx="4.25" />
    </>
  ),
};

export function SubagentGlyph({ name }: { name: SubagentGlyphName }) {
  return <svg viewBox="0 0 24 24">{GLYPHS[name]}</svg>;
}
