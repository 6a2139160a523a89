import type { CommandPayloads, CommandTopic } from './topics.ts';

/** How features ask something of each other without knowing each other. */
export interface CommandBus {
  /** Fails when the topic has a handler. Returns the removal of the handler. */
  handle: <Topic extends CommandTopic>(
    topic: Topic,
    handler: (payload: CommandPayloads[Topic]) => unknown,
  ) => () => void;
  /** Settles, without a value, when the handler is done. */
  call: <Topic extends CommandTopic>(
    topic: Topic,
    payload: CommandPayloads[Topic],
  ) => Promise<void>;
  has: (topic: CommandTopic) => boolean;
}

export class NoCommandHandlerError extends Error {
  override name = 'NoCommandHandlerError';
  readonly command: string;

  constructor(command: string) {
    super(`没有模块处理命令 ${command}`);
    this.command = command;
  }
}

export function createCommandBus(): CommandBus {
  const records = new Map<CommandTopic, { handler: (payload: never) => unknown }>();

  return {
    handle(topic, handler) {
      if (records.has(topic)) throw new Error(`命令 ${topic} 已有处理方`);
      const record = { handler };
      records.set(topic, record);
      return () => {
        if (records.get(topic) === record) records.delete(topic);
      };
    },
    async call(topic, payload) {
      const record = records.get(topic);
      if (!record) throw new NoCommandHandlerError(topic);
      await record.handler(payload as never);
    },
    has: (topic) => records.has(topic),
  };
}
