import { applyAppearance, readAppearance } from '../preferences/index.ts';
import { installTooltips, markScrollActivity } from '../ui/index.ts';
import '../ui/theme/base.css';
import './gate.css';

let isPrepared = false;

/** Readies the page, once, for whatever is drawn first: the interface, or a host's own sign-in. */
export function preparePage(): void {
  if (isPrepared) return;
  isPrepared = true;
  applyAppearance(readAppearance());
  installTooltips();
  markScrollActivity();
}
