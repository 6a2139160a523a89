import { Route } from 'react-router';
import { expect, it } from 'vitest';
import type { Feature } from '#app/feature.ts';
import { createPageFinder } from './findPage.ts';

it('finds a pane of the settings only where there is one', () => {
  const pages: Feature = {
    name: 'pages',
    routes: () => [
      <Route key="projects" path="projects/:id" />,
      <Route key="settings" path="settings/:tab?" />,
    ],
  };
  const hasPage = createPageFinder([pages], (paneId) => paneId === 'account');
  const paths = [
    ...['/projects/p1', '/projects', '/settings'],
    ...['/settings/account?anchor=billing', '/settings/wsvars', '/settings/wsvars?anchor=account'],
  ];
  expect(paths.filter(hasPage)).toEqual([
    ...['/projects/p1', '/settings', '/settings/account?anchor=billing'],
  ]);
});
