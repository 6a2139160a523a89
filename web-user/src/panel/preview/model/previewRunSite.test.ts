import type { Session } from '@qd/contracts/session.ts';
import { expect, it } from 'vitest';
import { previewRunSite, type PreviewRunSite } from './previewRunSite.ts';

const elsewhere = { runner_machine_id: 'cloud', exec_machine_id: 'laptop' };
const local = { control_side: 'local' };

it.each<{ session: Partial<Session>; site: PreviewRunSite; why: string }>([
  { session: {}, site: 'cloud', why: 'nothing says otherwise' },
  { session: { standalone: true, ...local }, site: 'standalone', why: 'there is no project' },
  { session: { ...elsewhere, exec_device_id: 'me' }, site: 'here', why: 'commands run here' },
  { session: { ...elsewhere, exec_device_id: 'other' }, site: 'device', why: 'they run there' },
  { session: elsewhere, site: 'server', why: 'the machine is no device' },
  { session: { tool_exec_site: 'local_device' }, site: 'server', why: 'the ids are missing' },
  {
    session: { runner_machine_id: 'a', exec_machine_id: 'a', tool_exec_site: 'local_device' },
    site: 'cloud',
    why: 'equal ids go before the site',
  },
  { session: { ...local, control_device_id: 'me' }, site: 'here', why: 'the session runs here' },
  { session: { ...local, control_device_id: 'x' }, site: 'local-run', why: 'it runs elsewhere' },
  {
    session: { ...local, ...elsewhere, control_device_id: 'me', exec_device_id: 'other' },
    site: 'device',
    why: 'its commands run elsewhere',
  },
])('$site: $why', ({ session, site }) => {
  expect(previewRunSite({ session_id: 's1', state: 'idle', ...session }, 'me')).toBe(site);
});

it('knows no device as this one before it is registered', () => {
  const session: Session = { session_id: 's1', state: 'idle', ...local };
  expect(previewRunSite(session, null)).toBe('local-run');
});
