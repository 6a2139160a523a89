/*
 * Asks before skills, plugins and MCP servers of this computer are reported or shared to the
 * workspace, or turned on here. The requests go back with their params unchanged: at once when
 * they switch something off or add nothing, otherwise after one dialog. The share and turn-on
 * dialogs take the item's name from the helper's list through `findItem`, while the sync dialog
 * shows the names in the request. One piece of state outlives a request: `agreedShares`, which
 * lets a share that was just agreed to go out again without a second dialog.
 */
import { isRecord } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { tr } from '../../i18n.ts';
import { displayText } from '../display.ts';
import { isRecent } from '../../recent.ts';
import { type ConsentContext, type Consents, joinLines } from './consent.ts';

/**
 * Two minutes, counted from the moment the user agreed.
 */
const PROMOTE_RETRY_MS = 120_000;
/**
 * Limits the names in the sync dialog; the number in its question still covers the whole
 * selection.
 */
const LISTED_ITEMS = 8;
const LISTED_BINDINGS = 16;

const kindTexts: Readonly<Record<string, TextPair>> = {
  skill: { zh: 'Skill', en: 'Skill' },
  plugin: { zh: '插件', en: 'plugin' },
  mcp: { zh: 'MCP', en: 'MCP' },
};

/**
 * The count is compared without conversion: the number 1 gives “1 item”, while 0, 2 and the text
 * “1” get the s.
 */
const plural = (count: unknown): string => (count === 1 ? '' : 's');

const texts = {
  item: { zh: '项目', en: 'item' },
  notFound: { zh: '这台电脑上没有找到这一项', en: 'This item wasn’t found on this computer.' },
  syncOn: {
    zh: '打开这台电脑的 Skill 和 MCP 同步？',
    en: 'Turn on Skill and MCP sync for this computer?',
  },
  syncOnDetail: {
    zh: '会重新扫描这台电脑上的 Skill、插件和 MCP，把{selected}的信息（名称、说明、打码后的配置摘要）上报到工作区，并允许云端任务按需读取这些 Skill 目录。新发现的项不会自动上报。可在设置 · 插件里随时停止。',
    en: 'This rescans the Skills, plugins and MCP servers on this computer, reports {selected} (names, descriptions and masked config summaries) to the workspace, and lets cloud tasks read those Skill folders when needed. Newly found items aren’t reported automatically. You can stop this any time in Settings · Plugins.',
  },
  selectedBefore: {
    zh: '之前勾选过的 {count} 项',
    en: ({ count }) => `the ${count} item${plural(count)} you selected before`,
  },
  someSelectedBefore: { zh: '之前勾选过的项', en: 'the items you selected before' },
  syncOnAction: { zh: '打开同步', en: 'Turn on sync' },
  syncItems: {
    zh: '把选中的 {count} 项同步到工作区？',
    en: ({ count }) => `Sync ${count} selected item${plural(count)} to the workspace?`,
  },
  moreItems: { zh: '…等 {count} 项', en: '…and {count} more' },
  syncItemsDetail: {
    zh: '会上报它们的名称、说明和打码后的配置摘要，云端任务可以按需读取这些 Skill 和插件目录。未选中的内容仅留在这台电脑上。',
    en: 'Their names, descriptions and masked config summaries are reported, and cloud tasks can read these Skill and plugin folders when needed. Unselected items stay on this computer.',
  },
  syncItemsAction: { zh: '同步', en: 'Sync' },
  share: {
    zh: '把{kind}「{name}」共享到工作区？',
    en: 'Share the {kind} “{name}” with the workspace?',
  },
  shareMcp: {
    zh: '会把这个 MCP 的完整配置（启动命令或地址、变量引用）上传到工作区；配置里的密钥明文不会上传。',
    en: 'This uploads the full configuration of this MCP (command or URL and variable references) to the workspace. Plaintext secrets in it are not uploaded.',
  },
  shareFolder: {
    zh: '会把它的整个目录打包上传到工作区。',
    en: 'This packages its whole folder and uploads it to the workspace.',
  },
  sharedWith: {
    zh: '工作区接入的所有设备和云端任务都能使用它。之后可以在设置 · 插件里停止共享。',
    en: 'Every device connected to the workspace and every cloud task can use it. You can stop sharing it any time in Settings · Plugins.',
  },
  sharedSecrets: {
    zh: '云端任务会把这些工作区密钥交给它：',
    en: 'Cloud tasks will pass these workspace secrets to it:',
  },
  sharedHooks: {
    zh: '它带 hooks：云端任务会在工具调用前后自动执行其中的命令。',
    en: 'It includes hooks: cloud tasks will run their commands automatically before or after tool calls.',
  },
  shareAction: { zh: '共享', en: 'Share' },
  turnOn: { zh: '在这台电脑上启用「{name}」？', en: 'Turn on “{name}” on this computer?' },
  turnOnDetail: {
    zh: '这台电脑上之后的任务会加载它，云端任务也能按需读取它的目录。随时可以在设置 · 插件里关掉。',
    en: 'Future tasks on this computer will load it, and cloud tasks can read its folder when needed. You can turn it off any time in Settings · Plugins.',
  },
  turnOnAction: { zh: '启用', en: 'Turn on' },
} satisfies Record<string, TextTemplate>;

/** The skills, plugins and MCP servers of this computer, on their way to the workspace. */
export function inventoryConsents({ ask, helper }: ConsentContext): Consents {
  /** What the user has just agreed to share, by item: a share that failed is sent again. */
  const agreedShares = new Map<string, { signature: string; at: number }>();

  // Looks an item up by id and returns what a dialog needs. A failed call, an answer of another
  // shape, an unknown id and an item without a text name end in the same “not found” error, so no
  // dialog opens for an item that can't be named.
  async function findItem(id: unknown) {
    const list = await helper('inventory.list', {}).catch(() => null);
    const items: unknown[] = isRecord(list) && Array.isArray(list.items) ? list.items : [];
    const found = items.filter(isRecord).find(({ item_id }) => item_id === id)?.item;
    if (!isRecord(found) || typeof found.name !== 'string') throw new Error(tr(texts.notFound));

    const { name, kind, has_hooks } = found;
    // A plugin's name ends with where it comes from, as in "review@market".
    const ownName = kind === 'plugin' ? name.replace(/(?<=.)@[^@]*$/s, '') : name;
    return { name: itemName(ownName), kind, hasHooks: has_hooks === true };
  }

  return {
    async 'inventory.sync_set'(params) {
      if (params.enabled !== true) return params;
      // When the status can't be read, sync counts as off and the user is asked. The count is
      // missing then too, so the dialog speaks of the selected items without a number.
      const status = await helper('inventory.status', {}).catch(() => null);
      const { sync_enabled, count } = isRecord(status) ? status : {};
      if (sync_enabled === true) return params;

      const selected =
        typeof count === 'number' && count > 0
          ? tr(texts.selectedBefore, { count })
          : tr(texts.someSelectedBefore);
      await ask({
        message: tr(texts.syncOn),
        detail: tr(texts.syncOnDetail, { selected }),
        action: tr(texts.syncOnAction),
      });
      return params;
    },

    async 'inventory.sync_selected'(params) {
      // A missing `add`, or one that isn't a list, counts as nothing added.
      const items = Array.isArray(params.add) ? params.add.filter(isRecord) : [];
      const count = items.length;
      if (count === 0) return params;

      const names = items.slice(0, LISTED_ITEMS).map(({ name }) => `· ${itemName(name)}`);
      // With 11 items, 8 names are followed by “…and 3 more”. With 8 or fewer this is false, which
      // `joinLines` gets in place of a line.
      const more = count > LISTED_ITEMS && tr(texts.moreItems, { count: count - LISTED_ITEMS });
      await ask({
        message: tr(texts.syncItems, { count }),
        detail: joinLines(...names, more, '', tr(texts.syncItemsDetail)),
        action: tr(texts.syncItemsAction),
      });
      return params;
    },

    async 'inventory.promote'(params) {
      const { acknowledge_hooks = null, secret_bindings = null } = params;
      const id = String(params.item_id);
      // Stands for the parts of the request that change what the user agrees to. An absent field
      // and a null one both give null, so a plain share has the signature [null,null]. The same
      // bindings in another order give a different text and lead to a new dialog.
      const signature = JSON.stringify([acknowledge_hooks, secret_bindings]);
      const agreed = agreedShares.get(id);
      // Removed whether or not it matches, so one agreement covers one resend at most. A resend
      // with other secrets or another hooks answer is asked about again.
      agreedShares.delete(id);
      if (agreed?.signature === signature && isRecent(agreed.at, PROMOTE_RETRY_MS)) return params;

      const { name, kind, hasHooks } = await findItem(id);
      const bindings = Object.entries(isRecord(secret_bindings) ? secret_bindings : {});
      // The hooks line and the warning style need both: the helper's list says the item has hooks,
      // and the request acknowledges them.
      const warning = hasHooks && acknowledge_hooks === true;
      await ask({
        message: tr(texts.share, { kind: tr(lookUp(kindTexts, kind) ?? texts.item), name }),
        detail: joinLines(
          tr(kind === 'mcp' ? texts.shareMcp : texts.shareFolder),
          tr(texts.sharedWith),
          bindings.length > 0 && tr(texts.sharedSecrets),
          ...bindings.slice(0, LISTED_BINDINGS).map(bindingLine),
          warning && tr(texts.sharedHooks),
        ),
        action: tr(texts.shareAction),
        warning,
      });
      // Noted after `ask` has resolved, so a rejected dialog leaves no agreement behind, and the
      // time it stood open doesn't count towards the two minutes.
      agreedShares.set(id, { signature, at: Date.now() });
      return params;
    },

    async 'inventory.item_set_enabled'(params) {
      // Turning an item off isn't asked about, and needs no lookup either, so it passes even for
      // an item that the helper no longer lists.
      if (params.enabled !== true) return params;
      const { name } = await findItem(params.item_id);
      await ask({
        message: tr(texts.turnOn, { name }),
        detail: tr(texts.turnOnDetail),
        action: tr(texts.turnOnAction),
      });
      return params;
    },
  };
}

function itemName(name: unknown): string {
  return displayText(name, '?');
}

/**
 * A variable API_KEY bound to the secret prod-key reads “· ${API_KEY} → prod-key”. The backslash
 * keeps the outer ${ as plain text, and the one after it inserts the name.
 */
function bindingLine([variable, secret]: [string, unknown]): string {
  return `· \${${displayText(variable, '?', 64)}} → ${displayText(secret, '?', 64)}`;
}
