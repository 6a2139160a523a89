/*
 * Makes a long list of sample slash commands in two ways: by hand, for those that differ in
 * source, machine, version or availability, and by pairing tasks with parts of the shop, for sheer
 * number. The pairs are built once when the module loads and then spread into the exported list
 * between the handwritten ones. Texts come in Chinese and English throughout.
 */
import type { AddedCommand } from '../../operations/slashCommands.ts';

/**
 * The workspace isn't known here, so whoever uses the samples has to add its id.
 */
type SampleCommand = Omit<AddedCommand, 'workspace_id'>;

/** Two words make a command of the tea shop; a busy team has that many. */
const TASKS = [
  { name: 'test', zh: '给{part}补测试', en: 'Add tests for {part}' },
  { name: 'review', zh: '检查{part}最近的改动', en: 'Review the latest changes to {part}' },
  { name: 'document', zh: '更新{part}的说明', en: 'Update the notes on {part}' },
  { name: 'speed', zh: '找出{part}慢在哪里', en: 'Find out what slows {part} down' },
  { name: 'clean', zh: '整理{part}的代码', en: 'Tidy the code of {part}' },
  { name: 'log', zh: '查{part}今天的日志', en: 'Read today’s log of {part}' },
  { name: 'export', zh: '导出{part}的数据', en: 'Export the data of {part}' },
];
/**
 * Each part added here makes one more command for every task: 7 tasks and 8 parts give 56
 * commands. The names must stay unique within both lists, as the command names are built from
 * nothing else.
 */
const PARTS = [
  { name: 'orders', zh: '订单', en: 'orders' },
  { name: 'products', zh: '商品', en: 'products' },
  { name: 'prices', zh: '价格', en: 'prices' },
  { name: 'stock', zh: '库存', en: 'stock' },
  { name: 'delivery', zh: '配送', en: 'delivery' },
  { name: 'payments', zh: '付款', en: 'payments' },
  { name: 'reviews', zh: '评价', en: 'reviews' },
  { name: 'coupons', zh: '优惠券', en: 'coupons' },
];

/**
 * Goes through all parts for one task before the next, so test-orders is followed by
 * test-products. For test and orders the texts become '给订单补测试' and 'Add tests for orders'. With a
 * string as its pattern, replace changes only the first match, so a template may hold {part} just
 * once.
 */
const teaShop = TASKS.flatMap((task) =>
  PARTS.map((part): SampleCommand => ({
    name: `${task.name}-${part.name}`,
    description: {
      zh: task.zh.replace('{part}', part.zh),
      en: task.en.replace('{part}', part.en),
    },
    kind: 'command',
    project_id: 'p_tea_shop',
  })),
);

/** Commands of all sources, some of which can't be used here. */
export const SAMPLE_COMMANDS: readonly SampleCommand[] = [
  {
    name: 'scan-receipts',
    description: {
      zh: '把桌面上的收据整理成表格',
      en: 'Turn the receipts on the desktop into a table',
    },
    kind: 'skill',
    version: '0.3.0',
    machine_id: 'm_mac_studio',
    machine_name: 'Mac',
  },
  {
    name: 'photo-library',
    description: { zh: '在本机照片里查找', en: 'Search the photos on that computer' },
    kind: 'mcp',
    machine_id: 'm_mac_home',
    machine_name: 'Mac',
    unavailable_reason: 'source_offline',
  },
  {
    name: 'release-notes',
    description: { zh: '按提交记录写版本说明', en: 'Write release notes from the commits' },
    args_hint: '[版本]',
    kind: 'skill',
    version: '1.4.0',
  },
  {
    name: 'translate',
    description: { zh: '翻译界面上的文字', en: 'Translate the texts of the interface' },
    args_hint: '<语言>',
    kind: 'skill',
    version: '2.0.1',
    harness: 'claude_code',
  },
  {
    name: 'calendar',
    description: { zh: '查看和安排日程', en: 'Read and plan the calendar' },
    kind: 'mcp',
    needs_session: true,
  },
  {
    name: 'format-on-save',
    description: { zh: '每次改动后自动排版', en: 'Format after every change' },
    kind: 'skill',
    version: '0.9.2',
    unavailable_reason: 'hooks_unsupported',
  },
  {
    name: 'invoices',
    description: { zh: '生成发票', en: 'Make invoices' },
    kind: 'mcp',
    unavailable_reason: 'secret_not_allowed',
  },
  ...teaShop,
  {
    name: 'deploy',
    description: { zh: '发布状态页', en: 'Publish the status page' },
    kind: 'command',
    project_id: 'p_status_page',
  },
];
