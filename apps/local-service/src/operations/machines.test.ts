import { expect, it, onTestFinished } from 'vitest';
import { startLocalService } from '../index.ts';
import { execRecords, noteCall } from '../machines/execRecords.ts';
import { createTestClient } from '../testing/client.ts';

it('lists what a machine did from the newest on, while more is added', async () => {
  const service = await startLocalService({ withSamples: true });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const machine_id = 'm_mac_studio';
  const expected = [...execRecords(service.state).keys()].toReversed();

  const read: string[] = [];
  let cursor: string | undefined;
  do {
    const page = { machine_id, limit: 50, ...(cursor && { cursor }) };
    const { items, next_cursor } = await client.call('machine.ListExecRecords', page);
    read.push(...items.map(({ record_id }: any) => record_id));
    cursor = next_cursor;
    noteCall(service.state, machine_id, {
      ...{ call_id: `new_${read.length}`, session_id: 's_capped', op: 'ls', input: { path: '/' } },
    });
  } while (cursor);
  expect(read).toEqual(expected);
  expect(read).toHaveLength(120);
});
