import type { Project } from '@qd/contracts/project.ts';
import { describe, expect, it } from 'vitest';
import { activitySparkline, projectLastActivity } from './projectActivity.ts';
import { projectBadge, projectNoticeBadge } from './projectBadge.ts';

describe('the badge of a project', () => {
  it.each<Partial<Project> & { label?: string; notice?: string }>([
    { state: 'creating', label: 'Creating', notice: 'Creating' },
    {
      ...{ state: 'failed', run_location: 'local' },
      ...{ label: 'Source setup failed', notice: 'Source setup failed' },
    },
    { state: 'ready', run_location: 'local', env_status: 'running', label: 'This computer only' },
    { env_status: 'published' },
    { env_status: 'published', env_publish_pending: true, label: 'Unpublished' },
    { env_status: 'failed', label: 'Setup failed' },
    { env_status: 'unheard-of' },
  ])('is $label for $state, $run_location, $env_status', ({ label, notice, ...project }) => {
    const badges = [projectBadge(project), projectNoticeBadge(project)];
    expect(badges.map((badge) => badge?.label.en)).toEqual([label, notice]);
  });
});

const nowMs = Date.parse('2026-01-20T12:00:00Z');
const ago = (days: number) => new Date(nowMs - days * 86_400_000).toISOString();

it('draws the chats of each of the last 14 days, today at the end', () => {
  const times = [ago(0), ago(0.9), ago(1), ago(13.9), ago(14), ago(-1), 'unknown', undefined];
  expect(activitySparkline(times, nowMs).split(' ')).toEqual([
    ...['0.0,14.0', '9.2,25.0', '18.5,25.0', '27.7,25.0', '36.9,25.0', '46.2,25.0', '55.4,25.0'],
    ...['64.6,25.0', '73.8,25.0', '83.1,25.0', '92.3,25.0', '101.5,25.0', '110.8,14.0'],
    '120.0,3.0',
  ]);
});

it('counts the making of a project as its first activity', () => {
  const project = { created_at: ago(3) };
  expect(projectLastActivity(project, [{ last_activity_at: ago(4) }, {}])).toBe(ago(3));
  expect(projectLastActivity(project, [{ last_activity_at: ago(2) }])).toBe(ago(2));
  expect(projectLastActivity({}, [])).toBe('');
});
