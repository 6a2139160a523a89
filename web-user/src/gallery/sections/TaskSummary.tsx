/*
 * Shows the task summary card with full data, with little data, and with full data but folded. The
 * sample data is rebuilt on each render in the current language, and subagent views pass through
 * the same decoration step as in a session. Each `Card` keeps its own folded state, so toggling
 * one leaves the others as they are; the other actions do nothing.
 */
import { fakeSubagent } from '@qd/core/testing/fixtures.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { useLang, useT } from '#kit/text/useT.ts';
import { decorateSubagentView } from '#session/subagents/decorateSubagentView.ts';
import { TaskSummaryCard, type TaskSummaryData } from '#session/task-summary/TaskSummaryCard.tsx';

const texts = {
  title: { zh: '品鉴套装在线下单', en: 'Online ordering for tasting sets' },
  model: { zh: '给订单模型加上品鉴套装', en: 'Add tasting sets to the order model' },
  form: { zh: '下单表单', en: 'Order form' },
  stock: { zh: '库存检查', en: 'Stock check' },
  checking: { zh: '正在为每个订单检查库存', en: 'Checking stock for each order' },
  menu: { zh: '纸质菜单', en: 'Printed menu' },
  photo: { zh: '菜单照片.jpg', en: 'menu-photo.jpg' },
  packing: { zh: '邮寄食品的包装要求', en: 'Packing rules for food by post' },
} satisfies Record<string, TextPair>;

/** The summary of a task: with all that it may hold, with little, and folded. */
export default function TaskSummary() {
  const t = useT();
  const language = useLang();
  const agents = [texts.form, texts.stock, texts.menu].map((task, index) => {
    // The first agent is done and the other two run, which is what `running: 2` below states. That
    // count is written by hand, so change both together.
    const status = index === 0 ? 'done' : 'run';
    // The index gives each agent a distinct id, from `a0` to `a2`, and an order that starts at 1.
    const view = fakeSubagent(`a${index}`, { task: t(task), order: index + 1, status });
    return decorateSubagentView(view, language);
  });
  // The plan has a step in each of three statuses. The one in progress also has an `active_title`,
  // worded as an ongoing action.
  const full: TaskSummaryData = {
    title: t(texts.title),
    changes: { files: 6, added: 214, removed: 37 },
    plan: [
      { title: t(texts.model), status: 'completed' },
      { title: t(texts.form), status: 'completed' },
      { title: t(texts.stock), active_title: t(texts.checking), status: 'in_progress' },
      { title: t(texts.menu), status: 'pending' },
    ],
    agents,
    running: 2,
    procs: [{ key: 'site', label: 'localhost:5173', run: noop }],
    pr: { title: 'PR #218', url: 'https://git.example/218' },
    sources: [
      { key: 'photo', kind: 'image', title: t(texts.photo) },
      { key: 'page', kind: 'web', title: t(texts.packing), url: 'https://post.example' },
    ],
  };
  // Empty lists and zero counts stand for a task that has barely begun. `slice(3)` keeps just the
  // fourth plan step, the pending one, so adding steps to `full` also lengthens this plan.
  const little: TaskSummaryData = {
    ...{ title: t(texts.title), agents: [], running: 0, procs: [] },
    changes: { files: 0, added: 0, removed: 0 },
    plan: full.plan?.slice(3),
  };
  return (
    <>
      <Card data={full} />
      <Card data={little} />
      <Card data={full} startsCollapsed />
    </>
  );
}

function Card({
  data,
  startsCollapsed = false,
}: {
  data: TaskSummaryData;
  startsCollapsed?: boolean;
}) {
  // `startsCollapsed` is read on the first render only; after that the toggle alone decides.
  const [isCollapsed, setCollapsed] = useState(startsCollapsed);
  return (
    <div className="gal-group" style={{ position: 'relative', height: 720 }}>
      <TaskSummaryCard
        data={data}
        isShown
        isCollapsed={isCollapsed}
        onToggleCollapsed={() => setCollapsed(!isCollapsed)}
        onClose={noop}
        onChanges={noop}
        onAgent={noop}
        onOpenPr={noop}
        onSource={noop}
        onAllSources={noop}
      />
    </div>
  );
}

/**
 * A function declaration is hoisted, so the components above can use it.
 */
function noop(): void {}
