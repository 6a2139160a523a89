import type { MachineOp, MachineTools } from '@qd/contracts/machineSocket.ts';
import { isRecord } from '@qd/core/json.ts';
import { failed } from './toolFailure.ts';

type NameOf<Type> = Type extends string ? 'string' : Type extends number ? 'number' : 'boolean';

/** What each field of an input must be. */
type FieldsOf<Input> = {
  [Name in keyof Required<Input>]: undefined extends Input[Name]
    ? `${NameOf<NonNullable<Input[Name]>>}?`
    : NameOf<Input[Name]>;
};

const INPUTS: { [Op in MachineOp]: FieldsOf<MachineTools[Op]['input']> } = {
  read: { path: 'string', max_bytes: 'number?' },
  write: { path: 'string', data: 'string' },
  ls: { path: 'string' },
  grep: { pattern: 'string', path: 'string?', max_hits: 'number?' },
  exec: { command: 'string', cwd: 'string?', timeout_ms: 'number?', background: 'boolean?' },
  bash_output: { shell_id: 'string' },
  kill_shell: { shell_id: 'string' },
};

/** Agents write these fields themselves, and err. */
export function checkInput(op: MachineOp, input: unknown): void {
  if (!isRecord(input)) throw failed('invalid_argument', 'The input must be an object.');
  for (const [name, type] of Object.entries(INPUTS[op])) {
    if (input[name] === undefined && type.endsWith('?')) continue;
    const wanted = type.replace('?', '');
    if (typeof input[name] === wanted) continue;
    throw failed('invalid_argument', `The field "${name}" must be a ${wanted}.`);
  }
}
