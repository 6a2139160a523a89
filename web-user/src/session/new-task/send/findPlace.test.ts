import type { Machine } from '@qd/contracts/machine.ts';
import { expect, it } from 'vitest';
import { findPlace } from './findPlace.ts';

const device = (name: string, status: Machine['status']): Machine => ({
  ...{ machine_id: name, device_id: `d-${name}`, kind: 'desktop', name, status },
  capabilities: ['exec'],
});
const context = {
  here: { local: true, deviceId: 'd-here' },
  features: ['local_exec'],
  machines: [device('laptop', 'online'), device('asleep', 'offline')],
  projects: [
    { project_id: 'cloud' },
    { project_id: 'mine', run_location: 'local' as const, local_device_id: 'd-here' },
    { project_id: 'sleeping', run_location: 'local' as const, local_device_id: 'd-asleep' },
  ],
};
const form = { picked: { harness: 'claude_code' }, permission: 'full', ultracode: false } as const;

it.each([
  { entry: undefined, last: { projectId: 'cloud', host: 'laptop' }, place: ['cloud', 'laptop'] },
  // The page of a project leads to where that is at home.
  { entry: 'cloud', last: { host: 'laptop' }, place: ['cloud', undefined] },
  { entry: null, last: { projectId: 'cloud', host: 'asleep' }, place: ['', undefined] },
  { entry: 'sleeping', last: {}, fails: 'Device offline' },
  { entry: undefined, last: { projectId: 'gone' }, fails: 'The selected project isn’t available' },
])('sends a task to $place for $entry, after $last', ({ entry, last, place, fails }) => {
  const find = () => findPlace(context, { entry, last }, form);
  const why = { msg: expect.objectContaining({ en: expect.stringContaining(fails ?? '') }) };
  if (fails) expect(find).toThrow(expect.objectContaining(why));
  else expect([find().group, find().form.execMachineId]).toEqual(place);
});

it('takes no full access along to this computer', () => {
  expect(findPlace(context, { entry: 'mine' }, form)).toMatchObject({
    ...{ group: 'mine', runsHere: true },
    form: { permission: 'ask' },
  });
});
