import type { Project } from '@qd/contracts/project.ts';
import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { setLanguage, translate } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { projectSourceLine } from './projectSource.ts';
import { NO_PROJECT, ProjectStrip, type ProjectStripProps } from './ProjectStrip.tsx';

beforeEach(() => setLanguage('en'));

describe('projectSourceLine', () => {
  const atDesk = { canLocal: true, deviceId: 'd1' };
  const inBrowser = { canLocal: false };
  const notes = { run_location: 'local', local_display_name: 'notes' };
  const repositories = ['a/x', 'a/y'].map((repo_full_name) => ({ kind: 'github', repo_full_name }));

  it.each([
    { project: { sources: repositories }, text: 'a/x, a/y' },
    { project: {}, text: 'Created in cloud · Shop' },
    { project: { ...notes, local_device_id: 'd1' }, text: 'Local · notes' },
    { project: { ...notes, local_device_id: 'd2' }, text: 'Local · notes · Device offline' },
    { project: notes, text: 'Local · notes' },
    { project: notes, here: inBrowser, text: 'Local · notes', hidden: true },
    { project: { local_origin: 'folder' }, text: 'Uploaded · Shop' },
    { project: { env_status: 'running' }, text: 'Setting up · not ready yet' },
    { project: { ...notes, env_status: 'running' }, text: 'Local · notes' },
  ])('$project: $text', ({ project, here = atDesk, text, hidden = false }) => {
    const whole: Project = { project_id: 'p1', name: 'Shop', ...project };
    const line = projectSourceLine(whole, here, (id) => id === 'd2', translate);
    expect(line).toEqual({ text, hidden });
  });
});

describe('ProjectStrip', () => {
  const projects: Project[] = [
    { project_id: 'p1', name: 'Tea shop' },
    { project_id: 'p2', name: 'Trail notes', run_location: 'local', local_device_id: 'd1' },
    { project_id: 'p3', name: 'Trails' },
  ];
  const onChange = vi.fn();
  beforeEach(() => void onChange.mockClear());

  function open(props: Partial<ProjectStripProps> = {}) {
    const platform = fakePlatform();
    const call = async () => ({
      machines: [{ machine_id: 'm1', device_id: 'd1', kind: 'desktop', status: 'offline' }],
    });
    const app = { platform, api: { call } } as unknown as AppServices;
    function Strip() {
      const [value, setValue] = useState<string>('p1');
      return (
        <ProjectStrip
          projects={projects}
          value={value}
          onChange={(next) => {
            onChange(next);
            setValue(next);
          }}
          {...props}
        />
      );
    }
    render(
      <AppServicesProvider value={app}>
        <PlatformProvider platform={platform}>
          <Strip />
        </PlatformProvider>
      </AppServicesProvider>,
    );
    return userEvent.click(screen.getByRole('button', { name: 'Project: Tea shop' }));
  }

  it('finds a project by its name or place, and takes the first that can be chosen', async () => {
    await open({ folderReason: (id) => (id === 'p2' ? 'The device was removed' : undefined) });
    const height = () => screen.getByRole('group', { name: 'Projects' }).offsetHeight;
    const before = height();
    await userEvent.keyboard('nothing like it{Enter}');
    expect(screen.getByText('No matching projects')).toBeTruthy();
    // Else the menu would move while the user types.
    expect(height()).toBe(before);
    expect(onChange).not.toHaveBeenCalled();

    await userEvent.clear(screen.getByRole('textbox'));
    await userEvent.keyboard('TRAIL{Enter}');
    expect(onChange.mock.calls).toEqual([['p3']]);
    expect(screen.queryByRole('menu')).toBeNull();
    expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Project: Trails' }));
  });

  it('says which device is offline, and leads by keys to a chat without a project', async () => {
    await open();
    expect(await screen.findByText('Local · Trail notes · Device offline')).toBeTruthy();
    expect(screen.getByRole('menuitemradio', { checked: true }).textContent).toContain('Tea shop');
    await userEvent.keyboard('{ArrowDown}{End}{Enter}');
    expect(onChange.mock.calls).toEqual([[NO_PROJECT]]);
    expect(screen.getByRole('button', { name: 'Project: No project' })).toBeTruthy();
  });

  it('keeps the chosen project open to choice when something is wrong with it', async () => {
    await open({ folderReason: () => 'The device was removed' });
    const rows = screen.getAllByRole<HTMLButtonElement>('menuitemradio');
    expect(rows.map(({ disabled }) => disabled)).toEqual([false, true, true, false]);
  });
});
