/*
 * Builds what the session drawer needs to show subagents: a face for a tab, the tab's content, a
 * list to pick from and the sign of a file's author. The hook itself depends only on the labels,
 * which stay the same while subagents work. Whatever changes more often, such as status or
 * authorship, is read by the small components it returns, each with its own subscription.
 */
import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import type { DrawerHandle, DrawerSubagents } from '#panel/session-drawer/index.ts';
import { SubagentAvatar } from './SubagentAvatar.tsx';
import { SubagentTab, type SubagentTabProps } from './SubagentTab.tsx';
import { subagentTexts as texts } from './subagentTexts.ts';
import { useFileAuthor, useSubagentLabels, useSubagentView } from './useSubagentViews.ts';

/**
 * `id` and `hide` are left out because the hook supplies them: the id comes with each `render`
 * call, `hide` from the drawer.
 */
export interface SubagentDrawerOptions extends Omit<SubagentTabProps, 'id' | 'hide'> {
  drawer: Pick<DrawerHandle, 'open' | 'hide'>;
}

/**
 * A session's subagents for the drawer beside it. The result stays the same while they work: its parts
 * follow them by themselves.
 */
export function useSubagentDrawer({
  sessionId,
  drawer: { open, hide },
  timeline,
  canStop,
  onOpenFile,
}: SubagentDrawerOptions): DrawerSubagents {
  const t = useT();
  const labels = useSubagentLabels(sessionId);

  // Lists `open` and `hide` rather than the drawer, so a new handle object with the same functions
  // doesn't make a new result.
  return useMemo(
    () => ({
      face(id) {
        // A tab can outlive its subagent or come before it has loaded; then the label is the
        // general word and there is no title.
        const label = labels.find((candidate) => candidate.id === id);
        return {
          label: label?.name ?? t(texts.subagent),
          title: label && t(texts.tabTitle, { name: label.name, task: label.task }),
          icon: <FaceIcon sessionId={sessionId} id={id} size={14} />,
        };
      },
      // The key gives each subagent a tab of its own, so no state carries over from one to the
      // next.
      render: (id) => (
        <SubagentTab
          key={id}
          sessionId={sessionId}
          id={id}
          timeline={timeline}
          canStop={canStop}
          onOpenFile={onOpenFile}
          hide={hide}
        />
      ),
      items: () =>
        labels.map(({ id, name, task }) => ({
          key: `agent:${id}`,
          label: name,
          hint: task,
          icon: <FaceIcon sessionId={sessionId} id={id} size={15} />,
          onSelect: () => open('subagent', id),
        })),
      source:
        labels.length > 0 ? (path) => <FileAuthor sessionId={sessionId} path={path} /> : undefined,
    }),
    [t, sessionId, labels, timeline, canStop, onOpenFile, open, hide],
  );
}

/**
 * Reads the view here and not in the hook, so a change of status redraws the icon alone.
 */
function FaceIcon({ sessionId, id, size }: { sessionId: string; id: string; size: number }) {
  const view = useSubagentView(sessionId, id);
  return <SubagentAvatar pal={view?.pal ?? 'main'} size={size} run={view?.status === 'run'} />;
}

/** The sign of whoever changed a file. */
function FileAuthor({ sessionId, path }: { sessionId: string; path: string }) {
  const t = useT();
  const author = useFileAuthor(sessionId, path);
  const name = author?.name ?? t(texts.mainAgent);
  return (
    <span role="img" aria-label={name} data-tip={name} data-by={author?.id ?? 'main'}>
      <SubagentAvatar pal={author?.pal ?? 'main'} size={15} />
    </span>
  );
}
