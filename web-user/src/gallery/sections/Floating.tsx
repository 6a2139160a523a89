/*
 * Shows the parts of the interface that float above a page: menus, dialogs, toasts, tooltips and a
 * target for dropped files. Each interactive group is a small component with its own state, so
 * opening a menu or dropping a file doesn't render the other groups again. The menu entries are
 * shared between a menu that opens from a button and one drawn in place. No server is involved:
 * slow and failing work is played by a timer and a thrown error.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  Dialog,
  Icon,
  IconButton,
  InfoTip,
  Menu,
  MenuItem,
  MenuSection,
  MenuSeparator,
  MenuSubmenu,
  useConfirmDialog,
  useFileDrop,
  useToast,
} from '#kit/ui/index.ts';

/**
 * `satisfies` checks that each entry has both languages while keeping the exact keys, so a
 * misspelt `texts.…` fails to compile instead of reaching `t` as undefined.
 */
const texts = {
  menu: { zh: '菜单', en: 'Menu' },
  opened: { zh: '打开的菜单', en: 'A menu at rest' },
  dialogs: { zh: '对话框', en: 'Dialogs' },
  toasts: { zh: '轻提示', en: 'Toasts' },
  tooltips: { zh: '悬停提示', en: 'Tooltips' },
  drop: { zh: '把文件拖到这里', en: 'Drop files here' },
  chat: { zh: '对话', en: 'Chat' },
  pin: { zh: '置顶', en: 'Pin' },
  fork: { zh: '从这里分叉', en: 'Fork from here' },
  forkSub: { zh: '当前对话保持不变', en: 'The current chat stays as it is' },
  newWindow: { zh: '在新窗口中打开', en: 'Open in new window' },
  archive: { zh: '归档', en: 'Archive' },
  forkTitle: { zh: '从这里分叉？', en: 'Fork from here?' },
  forkDesc: {
    zh: '只复制对话，项目里的文件保持不变。',
    en: 'Only the chat is copied. Files stay as they are in the project.',
  },
  deleteTitle: { zh: '删除项目“harbor-web”？', en: 'Delete project “harbor-web”?' },
  deleteDesc: {
    zh: '项目的 12 个对话、环境和变量会一起删除，无法恢复。',
    en: 'Its 12 chats, environment and variables are deleted too. This can’t be undone.',
  },
  deleteProject: { zh: '删除项目', en: 'Delete project' },
  deleteFailed: {
    zh: '删除失败：还有 1 个任务正在运行，停止后再试。',
    en: 'Couldn’t delete: 1 task is still running. Stop it, then try again.',
  },
  waitTitle: { zh: '等待你在浏览器中授权', en: 'Waiting for you to authorize in the browser' },
  waitDesc: { zh: '完成后会自动回到这里。', en: 'You’ll come back here by yourself.' },
  copyLink: { zh: '复制链接', en: 'Copy link' },
  copyText: { zh: '复制为 Markdown', en: 'Copy as Markdown' },
  linkCopied: { zh: '链接已复制', en: 'Link copied' },
  archived: { zh: '已归档“升级测试框架”', en: 'Archived “Upgrade the test runner”' },
  undo: { zh: '撤销', en: 'Undo' },
  renameFailed: { zh: '重命名失败：名称不能为空', en: 'Couldn’t rename: enter a name' },
} satisfies Record<string, TextPair>;

/**
 * The menu at rest is a plain element with the menu's class around the same entries, not a Menu,
 * so it needs no anchor and stays visible without any open state.
 */
export default function Floating() {
  const t = useT();
  return (
    <>
      <div className="gal-group">
        <h2>{t(texts.menu)}</h2>
        <Menus />
        <h2>{t(texts.opened)}</h2>
        <div className="gal-still">
          <div className="qd-menu">
            <MenuItems hovered />
          </div>
        </div>
      </div>
      <div className="gal-group">
        <h2>{t(texts.dialogs)}</h2>
        <Dialogs />
        <h2>{t(texts.toasts)}</h2>
        <Toasts />
        <h2>{t(texts.tooltips)}</h2>
        <div className="gal-line">
          <IconButton icon="fork" label={t(texts.fork)} tipSub={t(texts.forkSub)} />
          <IconButton icon="archive" label={t(texts.archive)} tip="up" />
          <IconButton icon="pin" label={t(texts.pin)} tip="right" />
          <InfoTip label={t(texts.fork)}>{t(texts.forkSub)}</InfoTip>
        </div>
        <h2>{t(commonWords.upload)}</h2>
        <DropTarget />
      </div>
    </>
  );
}

/**
 * The entries without their container, so that they fit both the real menu and the one at rest.
 * `hovered` puts the hover class on the pin entry by hand, since a drawing has no pointer over it.
 * The entries have no click handlers of their own here.
 */
function MenuItems({ hovered = false }) {
  const t = useT();
  return (
    <>
      <MenuSection>{t(texts.chat)}</MenuSection>
      <MenuItem icon={<Icon name="edit" />}>{t(commonWords.rename)}</MenuItem>
      <MenuItem icon={<Icon name="pin" />} meta="⌘⇧D" className={hovered ? 'is-hover' : undefined}>
        {t(texts.pin)}
      </MenuItem>
      <MenuItem icon={<Icon name="fork" />}>
        {t(texts.fork)}
        <small>{t(texts.forkSub)}</small>
      </MenuItem>
      <MenuItem icon={<Icon name="external" />} disabled>
        {t(texts.newWindow)}
      </MenuItem>
      <MenuSubmenu icon={<Icon name="copy" />} label={t(commonWords.copy)}>
        <MenuItem>{t(texts.copyLink)}</MenuItem>
        <MenuItem disabled>{t(texts.copyText)}</MenuItem>
      </MenuSubmenu>
      <MenuSeparator />
      <MenuItem icon={<Icon name="archive" />}>{t(texts.archive)}</MenuItem>
      <MenuItem icon={<Icon name="trash" />} danger>
        {t(commonWords.delete)}
      </MenuItem>
    </>
  );
}

/**
 * The button and the menu share `anchor`: the ref goes to the button, and the menu receives it to
 * know which element it belongs to. The menu doesn't hold its own open state, so both the button
 * and `onClose` have to write to `isOpen`.
 */
function Menus() {
  const t = useT();
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div className="gal-line">
      <IconButton
        ref={anchor}
        icon="more"
        label={t(commonWords.more)}
        aria-haspopup="menu"
        onClick={() => setIsOpen((open) => !open)}
      />
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={anchor}
        label={t(texts.chat)}
        autoFocus
      >
        <MenuItems />
      </Menu>
    </div>
  );
}

/**
 * Two ways to show a dialog live side by side. The confirmations go through one hook, where `open`
 * takes the texts and the action, and `confirm.element` has to be rendered for them to appear. The
 * waiting dialog is rendered directly and exists only while `isWaiting` is true.
 */
function Dialogs() {
  const t = useT();
  const [isWaiting, setIsWaiting] = useState(false);
  const confirm = useConfirmDialog();
  // Resolves after 1.5 seconds, long enough to see a confirmation while its action is pending. The
  // promise never rejects, so forking ends in success.
  const pause = () => new Promise((resolve) => setTimeout(resolve, 1500));
  return (
    <div className="gal-line">
      <Button
        onClick={() =>
          confirm.open({
            title: t(texts.forkTitle),
            desc: t(texts.forkDesc),
            confirmText: t(texts.fork),
            onConfirm: pause,
          })
        }
      >
        {t(texts.fork)}
      </Button>
      <Button
        variant="danger"
        onClick={() =>
          confirm.open({
            title: t(texts.deleteTitle),
            desc: t(texts.deleteDesc),
            confirmText: t(texts.deleteProject),
            danger: true,
            typeToConfirm: 'harbor-web',
            // Waits first and then rejects, so the dialog passes through its pending state before
            // it gets the failure. The message is already translated, because it is made with `t`
            // when the action runs. This point is reached after the typed name `harbor-web`, the
            // same name as in the title.
            async onConfirm() {
              await pause();
              throw new Error(t(texts.deleteFailed));
            },
          })
        }
      >
        {t(texts.deleteProject)}
      </Button>
      <Button onClick={() => setIsWaiting(true)}>{t(commonWords.connect)}</Button>
      {confirm.element}
      {isWaiting && (
        <Dialog
          hero="spin"
          closable
          title={t(texts.waitTitle)}
          desc={t(texts.waitDesc)}
          onClose={() => setIsWaiting(false)}
          footer={
            <>
              <span className="sp" />
              <Button onClick={() => setIsWaiting(false)}>{t(commonWords.cancel)}</Button>
              <span className="sp" />
            </>
          }
        />
      )}
    </div>
  );
}

/**
 * Three kinds of toast: plain, with an action, and an error. The undo action restores nothing; it
 * only raises a second toast, which shows that a toast can be started from within another.
 */
function Toasts() {
  const t = useT();
  const toast = useToast();
  return (
    <div className="gal-line">
      <Button onClick={() => toast(t(texts.linkCopied))}>{t(commonWords.copy)}</Button>
      <Button
        onClick={() =>
          toast(t(texts.archived), {
            action: { label: t(texts.undo), onClick: () => toast(t(texts.undo)) },
          })
        }
      >
        {t(texts.archive)}
      </Button>
      <Button onClick={() => toast(t(texts.renameFailed), { error: true })}>
        {t(commonWords.rename)}
      </Button>
    </div>
  );
}

/**
 * `useFileDrop` watches the element behind `target` and reports through `over` whether to
 * highlight it, so the ref has to stay on the same element that changes its class.
 */
function DropTarget() {
  const t = useT();
  const target = useRef<HTMLDivElement>(null);
  const [names, setNames] = useState('');
  // A drop replaces the earlier names rather than adding to them. Dropping a.txt and b.txt gives
  // "a.txt, b.txt". Only the names are read, not the contents.
  const { over } = useFileDrop(target, {
    onFiles: (files) => setNames(files.map((file) => file.name).join(', ')),
  });
  // An empty string counts as no names, so the hint is shown until the first file arrives.
  return (
    <div ref={target} className={over ? 'qd-banner qd-banner--success' : 'qd-banner'}>
      {names || t(texts.drop)}
    </div>
  );
}
