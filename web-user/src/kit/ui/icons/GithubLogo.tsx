import { createLucideIcon } from 'lucide-react';
import github from 'simple-icons/icons/github.svg?raw';
import { logoOf } from '../logos/logo.ts';

/** A logo is a filled shape without a line, on the same grid as the icons. */
export const GithubLogo = createLucideIcon(
  'github',
  logoOf(github).paths.map((d) => ['path', { d, fill: 'currentColor', stroke: 'none', key: d }]),
);
