/*
 * Lays out the basic controls in every look they have, so that they can be compared side by side.
 * Buttons go into a table that crosses their kinds with STATES; the other controls stand in rows,
 * one per look. Looks that need a pointer or a keyboard are forced with the classes is-hover,
 * is-active and is-focus, set directly or, where a control is wrapped, by Focused. A few controls
 * are live and keep their value in local state, while their neighbours have a constant value and
 * stay as they are.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useState, type ComponentProps, type ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Banner,
  Button,
  CopyButton,
  ErrorBanner,
  Field,
  Icon,
  IconButton,
  Input,
  JumpToLatestButton,
  LoadingIndicator,
  ModelChip,
  RadioChoices,
  SegmentedControl,
  Select,
  Spinner,
  Switch,
} from '#kit/ui/index.ts';

/**
 * `satisfies` checks that each text has both languages and still keeps the exact keys, so a
 * misspelt `texts.` name fails to compile.
 */
const texts = {
  buttons: { zh: '按钮', en: 'Buttons' },
  sizes: { zh: '尺寸', en: 'Sizes' },
  fields: { zh: '输入框', en: 'Fields' },
  choices: { zh: '选项', en: 'Choices' },
  messages: { zh: '标签与提示条', en: 'Badges and banners' },
  waiting: { zh: '等待', en: 'Waiting' },
  chips: { zh: '选择按钮', en: 'Chips' },
  searchProviders: { zh: '搜索服务商', en: 'Search providers' },
  variable: { zh: '变量名', en: 'Variable name' },
  variableError: { zh: '只能用字母、数字和下划线', en: 'Use letters, digits and _ only' },
  variableHint: { zh: '任务里用这个名字读取', en: 'Tasks read the value by this name' },
  after7: { zh: '7 天后', en: 'After 7 days' },
  after30: { zh: '30 天后', en: 'After 30 days' },
  never: { zh: '从不', en: 'Never' },
  lastTurn: { zh: '上一轮', en: 'Last turn' },
  staged: { zh: '已暂存', en: 'Staged' },
  ask: { zh: '每次询问', en: 'Ask for approval' },
  askSub: { zh: '改动环境之外的内容前先询问', en: 'Before it edits outside the environment' },
  full: { zh: '完全访问', en: 'Full access' },
  fullSub: { zh: '在云主机内不受限制', en: 'Unrestricted inside the cloud server' },
  synced: { zh: '一分钟前已同步', en: 'Synced a minute ago' },
  noStorage: { zh: '这台电脑的存储不可用', en: 'Storage on this computer is unavailable' },
  reconnected: { zh: '已重新连接', en: 'Connected again' },
  loadingChat: { zh: '正在加载对话…', en: 'Loading chat…' },
} satisfies Record<string, TextPair>;

/**
 * Hover, press and focus cannot be held on many buttons at once, so classes imitate them; busy and
 * disabled are real props. The key order is the column order of the table.
 */
const STATES = {
  Rest: {},
  Hover: { className: 'is-hover' },
  Press: { className: 'is-active' },
  Focus: { className: 'is-focus' },
  Busy: { busy: true },
  Disabled: { disabled: true },
};

/**
 * Every field is optional, so each entry of STATES fits, including the empty one for Rest.
 */
type StateProps = { className?: string; busy?: boolean; disabled?: boolean };

export default function Controls() {
  const t = useT();
  // The captions 24, 28 and 34 are typed by hand and do not follow a change to the sizes.
  return (
    <>
      <div className="gal-group">
        <h2>{t(texts.buttons)}</h2>
        <ButtonStates />
        <h2>{t(texts.sizes)}</h2>
        <div className="gal-line">
          <Button size="sm">24</Button>
          <Button>28</Button>
          <Button size="lg">34</Button>
          <Button variant="primary" size="lg">
            {t(commonWords.continue)}
          </Button>
          <IconButton icon="more" size="sm" label={t(commonWords.more)} />
          <IconButton icon="more" label={t(commonWords.more)} />
          <IconButton icon="more" shape="round" className="is-hover" label={t(commonWords.more)} />
          <CopyButton text="npm run check" />
          <CopyButton text="" className="is-done" />
          <CopyButton text="" className="is-failed" />
        </div>
        <h2>{t(texts.chips)}</h2>
        <Chips />
        <h2>{t(texts.waiting)}</h2>
        <div className="gal-line gal-still">
          <Spinner size={12} />
          <Spinner />
          <LoadingIndicator label={t(texts.loadingChat)} />
          <kbd>⌘</kbd>
          <kbd>Shift</kbd>
          <kbd>P</kbd>
          <JumpToLatestButton visible onClick={() => undefined} />
          <JumpToLatestButton visible busy onClick={() => undefined} />
        </div>
      </div>
      <div className="gal-group">
        <h2>{t(texts.fields)}</h2>
        <Fields />
        <h2>{t(texts.choices)}</h2>
        <Choices />
        <h2>{t(texts.messages)}</h2>
        <Messages />
      </div>
    </>
  );
}

function ButtonStates() {
  const t = useT();
  // Takes the look first and the state later, so one row can be drawn in each column. The two
  // class names are joined because the state's would otherwise replace the look's: Confirm under
  // Hover gets 'btn-danger-fill is-hover'. The `??` keeps the word "undefined" out of the class.
  const button = (look: ComponentProps<typeof Button>, label: TextPair) => (state: StateProps) => (
    <Button {...look} {...state} className={`${look.className ?? ''} ${state.className ?? ''}`}>
      {t(label)}
    </Button>
  );
  // Later spreads win, so a row's 'trash' replaces the default 'refresh' icon. Classes are not
  // joined here: a look with a class of its own would lose it under Hover, Press and Focus.
  const iconButton = (look: Partial<ComponentProps<typeof IconButton>>) => (state: StateProps) => (
    <IconButton label={t(commonWords.refresh)} icon="refresh" {...look} {...state} />
  );
  // The values are drawing functions, called directly and not mounted as components, so they must
  // not use hooks; they borrow `t` from above.
  const rows = {
    Primary: button({ variant: 'primary' }, commonWords.save),
    Secondary: button({}, commonWords.cancel),
    Plain: button({ variant: 'plain' }, commonWords.view),
    Ghost: button({ variant: 'ghost' }, commonWords.skip),
    Danger: button({ variant: 'danger' }, commonWords.remove),
    Confirm: button({ className: 'btn-danger-fill' }, commonWords.delete),
    Icon: iconButton({}),
    'Icon, pressed': iconButton({ icon: 'folder', pressed: true }),
    'Icon, danger': iconButton({ icon: 'trash', tone: 'danger' }),
  };

  // Header and cells both walk STATES, which keeps each cell under its heading. The empty first
  // heading stands over the row names.
  return (
    <table className="gal-states">
      <thead>
        <tr>
          <th />
          {Object.keys(STATES).map((state) => (
            <th key={state}>{state}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {Object.entries(rows).map(([name, draw]) => (
          <tr key={name}>
            <th>{name}</th>
            {Object.entries(STATES).map(([state, props]) => (
              <td key={state}>{draw(props)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** Shows the control inside as if the keyboard were on it. */
function Focused({ children }: { children: ReactNode }) {
  // React passes null when the element goes away, hence the `?.`. The function is new on each
  // render, so React runs it again after every render of Focused and puts the class back if an
  // update has overwritten it.
  function focus(element: HTMLElement | null): void {
    // Only the first button or input is marked, so in a group of choices the focus shows on one of
    // them.
    element?.querySelector('button, input')?.classList.add('is-focus');
  }
  // With `contents` the span has no box of its own, so the control is laid out as if it stood
  // directly in the surrounding line or stack.
  return (
    <span ref={focus} style={{ display: 'contents' }}>
      {children}
    </span>
  );
}

/**
 * These are bare buttons with the chip class, one each at rest, hovered, warning with focus, and
 * disabled. The second leaves out vendor and note to show the shortest model chip.
 */
function Chips() {
  const t = useT();
  return (
    <div className="gal-line">
      <button type="button" className="qd-chip">
        <ModelChip harness="claude_code" vendor="anthropic" label="Opus 5.5" note="High" />
      </button>
      <button type="button" className="qd-chip is-hover">
        <ModelChip harness="codex" label="GPT-6.1" />
      </button>
      <button type="button" className="qd-chip warn is-focus">
        <Icon name="warn" />
        {t(texts.full)}
        <Icon name="chev-down" size={12} />
      </button>
      <button type="button" className="qd-chip" disabled>
        <ModelChip harness="hermes" vendor="deepseek" label="DeepSeek V4 Pro" />
      </button>
    </div>
  );
}

function Fields() {
  const t = useT();
  // Shared by the selects below. The focused one has the value '', which matches no option, so it
  // stays without a choice while a pick made in it moves the first select.
  const [days, setDays] = useState('7');
  const options = [
    { value: '0', label: t(texts.never) },
    { value: '7', label: t(texts.after7) },
    { value: '30', label: t(texts.after30) },
  ];
  // The error is passed in, not computed: 'API KEY' merely contains a space so that the message
  // makes sense.
  return (
    <div className="gal-stack">
      <Input placeholder={t(texts.searchProviders)} aria-label={t(commonWords.search)} />
      <Input className="is-hover" defaultValue="Hover" aria-label="Hover" />
      <Input className="is-focus" defaultValue="Focus" aria-label="Focus" />
      <Input disabled placeholder="Disabled" aria-label="Disabled" />
      <Field label={t(texts.variable)} hint={t(texts.variableHint)}>
        <Input mono defaultValue="API_KEY" />
      </Field>
      <Field label={t(texts.variable)} error={t(texts.variableError)}>
        <Input mono defaultValue="API KEY" />
      </Field>
      <Select value={days} options={options} onChange={setDays} aria-label="Days" />
      <Focused>
        <Select value="" options={options} onChange={setDays} aria-label="None chosen" />
      </Focused>
      <Select value="0" options={options} onChange={setDays} disabled aria-label="Disabled" />
    </div>
  );
}

function Choices() {
  const t = useT();
  // The focused copy of the control also reports here but keeps 'all', so a choice made there
  // shows in the first one.
  const [scope, setScope] = useState('all');
  const [permission, setPermission] = useState('ask');
  // Drives the first switch alone. The others have a constant `checked`, and what they report
  // lands in that first switch.
  const [isOn, setIsOn] = useState(true);
  // The plain checkboxes use `defaultChecked`, which leaves their state to the browser: they can
  // be ticked without a handler, which `checked` alone would not allow.
  return (
    <div className="gal-stack">
      <div className="gal-line">
        <SegmentedControl
          label="Scope"
          value={scope}
          onChange={setScope}
          options={[
            { value: 'all', label: t(commonWords.all) },
            { value: 'turn', label: t(texts.lastTurn) },
            { value: 'staged', label: t(texts.staged), disabled: true },
          ]}
        />
        <Focused>
          <SegmentedControl
            label="Scope, focus"
            value="all"
            onChange={setScope}
            options={[
              { value: 'all', label: t(commonWords.all) },
              { value: 'turn', label: t(texts.lastTurn), unavailable: true },
            ]}
          />
        </Focused>
      </div>
      <div className="gal-line">
        <Switch checked={isOn} onChange={setIsOn} label="Live" />
        <Switch checked={false} onChange={setIsOn} label="Off" />
        <Focused>
          <Switch checked onChange={setIsOn} label="Focus" />
        </Focused>
        <Switch checked disabled onChange={setIsOn} label="On, disabled" />
        <Switch checked={false} disabled onChange={setIsOn} label="Off, disabled" />
        <Switch checked small onChange={setIsOn} label="Small, on" />
        <Switch checked={false} small onChange={setIsOn} label="Small, off" />
        <input type="checkbox" aria-label="Off" />
        <input type="checkbox" defaultChecked aria-label="On" />
        <input type="checkbox" defaultChecked className="is-focus" aria-label="Focus" />
        <input type="checkbox" defaultChecked disabled aria-label="Disabled" />
      </div>
      <RadioChoices
        label="Permission"
        name="permission"
        value={permission}
        onChange={setPermission}
        options={[
          { value: 'ask', title: t(texts.ask), desc: t(texts.askSub) },
          { value: 'full', title: t(texts.full), desc: t(texts.fullSub) },
        ]}
      />
      <div className="gal-line">
        <Focused>
          <Days name="focus" />
        </Focused>
        <Days name="disabled" disabled />
      </div>
    </div>
  );
}

/**
 * Callers give each copy its own name, because native radios that share a name form one group with
 * a single checked member. The props are spread first, so nothing passed in can replace the
 * constant value '7', and the empty handler keeps the choice there.
 */
function Days(props: { name: string; disabled?: boolean }) {
  const t = useT();
  return (
    <RadioChoices
      {...props}
      inline
      size="sm"
      label="Days"
      value="7"
      onChange={() => undefined}
      options={[
        { value: '7', title: t(texts.after7) },
        { value: '30', title: t(texts.after30) },
      ]}
    />
  );
}

/**
 * The error banner gets an object without any fields, which shows what it says when an error
 * brings no details.
 */
function Messages() {
  const t = useT();
  return (
    <div className="gal-stack">
      <div className="gal-line">
        <Badge>{t(commonWords.comingSoon)}</Badge>
        <Badge tone="brand">{t(commonWords.default)}</Badge>
        <Badge tone="success">{t(commonWords.running)}</Badge>
        <Badge tone="warning">{t(commonWords.paused)}</Badge>
        <Badge tone="danger">{t(commonWords.failed)}</Badge>
      </div>
      <Banner>{t(texts.synced)}</Banner>
      <Banner tone="success">{t(texts.reconnected)}</Banner>
      <Banner tone="warning">{t(texts.noStorage)}</Banner>
      <ErrorBanner error={{}} onRetry={() => undefined} />
    </div>
  );
}
