import { createStores } from '@qd/core/stores/index.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { useLang } from '#kit/text/useT.ts';
import { SideChatPane } from '#session/side-chat/SideChatPane.tsx';
import type { SideChatState, SideChatStore } from '#session/side-chat/sideChatStore.ts';
import { sideChatTexts } from '#session/side-chat/sideChatTexts.ts';
import type { SideChatTurn } from '#session/side-chat/sideChatTurns.ts';

const TURNS = {
  en: [
    {
      input: 'Where do we keep the price of a single tea?',
      output:
        'In src/catalog/teas.ts, as cents for each 10 g. The menu page and the order form both read it from there.',
      tools: [
        { name: 'Grep', summary: 'Searched “price” in src/' },
        { name: 'Read', summary: 'Read src/catalog/teas.ts' },
      ],
    },
    {
      input: 'Can you raise the green teas by 5 %?',
      output:
        'I can’t change files here. Ask for it in the main chat and the running task will take it up.',
      tools: [{ name: 'Edit', summary: 'Edit src/catalog/teas.ts', denied: true }],
    },
    { input: 'Which teas cost more than 20 per 100 g?' },
  ],
  zh: [
    {
      input: '单种茶的价格存在哪里？',
      output: '在 src/catalog/teas.ts，按每 10 克多少分存放。菜单页和下单表单都从那里读取。',
      tools: [
        { name: 'Grep', summary: '在 src/ 中搜索“price”' },
        { name: 'Read', summary: '读取 src/catalog/teas.ts' },
      ],
    },
    {
      input: '能把绿茶都涨价 5% 吗？',
      output: '我在这里不能改文件。请在主对话里提出，正在运行的任务会处理。',
      tools: [{ name: 'Edit', summary: '修改 src/catalog/teas.ts', denied: true }],
    },
    { input: '哪些茶每 100 克超过 100 元？' },
  ],
};

type Sample = Partial<SideChatState> & { last?: Partial<SideChatTurn> };

const STATES: Record<string, Sample> = {
  failed: { last: { state: 'failed', error_code: 'timeout' } },
  thinking: { last: { state: 'streaming' } },
  stopped: { last: { state: 'stopped', output: '…' } },
  busy: { last: { state: 'completed' }, error: sideChatTexts.busy },
  expired: { status: 'expired', last: { state: 'failed' } },
  empty: { turns: [] },
  opening: { status: 'opening', turns: [], sc: undefined },
  error: { status: 'error', turns: [], sc: undefined, error: sideChatTexts.openEnvNotReady },
};

/** The chat beside a session, in the drawer and floating. */
export default function SideChat() {
  const language = useLang();
  const [app] = useState(
    () => ({ platform: definePlatform(), stores: createStores() }) as Partial<AppServices>,
  );
  return (
    <AppServicesProvider value={app as AppServices}>
      {Object.entries(STATES).map(([name, sample]) => (
        <div key={name} className="gal-group">
          <h2>{name}</h2>
          <div
            style={{
              position: 'relative',
              height: 560,
              width: 380,
              background: 'var(--tvc-window)',
              boxShadow: 'var(--sh-1)',
            }}
          >
            <SideChatPane
              key={language}
              store={frozenStore(stateOf(sample, language))}
              sessionId={name}
              onClose={name === 'thinking' ? () => undefined : undefined}
            />
          </div>
        </div>
      ))}
    </AppServicesProvider>
  );
}

function stateOf({ last, ...state }: Sample, language: 'zh' | 'en'): SideChatState {
  const turns = TURNS[language].map((turn, index): SideChatTurn => {
    const id = String(index);
    return { turn_id: id, client_msg_id: id, attempt: 1, state: 'completed', ...turn };
  });
  return {
    status: 'open',
    sc: { side_chat_id: 'sc1', tool_policy: 'read_only' },
    turns: turns.map((turn, index) => (index === turns.length - 1 ? { ...turn, ...last } : turn)),
    cur: null,
    sending: false,
    ...state,
  };
}

function frozenStore(state: SideChatState): SideChatStore {
  return {
    get: () => state,
    subscribe: () => () => undefined,
    open: async () => undefined,
    send: async () => false,
    retry: async () => undefined,
    stop: async () => undefined,
    reset: () => undefined,
    clear: () => undefined,
    dispose: () => undefined,
  };
}
