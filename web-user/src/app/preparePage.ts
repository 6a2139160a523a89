import '../ui/theme/base.css';
import { installTooltips } from '../ui/index.ts';
import './gate.css';

/** Readies the page for whatever is drawn first: the interface, or a host's own sign-in. */
export function preparePage(): void {
  installTooltips();
}
