import { createLucideIcon } from 'lucide-react';
import { siGithub } from 'simple-icons';

/** A logo is a filled shape without a line, on the same grid as the icons. */
export const GithubLogo = createLucideIcon('github', [
  ['path', { d: siGithub.path, fill: 'currentColor', stroke: 'none', key: 'mark' }],
]);
