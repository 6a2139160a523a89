import { refusalReason } from '@qd/core/api/errors.ts';
import type { SubscriptionAccount } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { formatZh } from '#kit/text/brand.ts';
import type { Translate } from '#kit/text/useT.ts';
import {
  providerName,
  subscriptionAccountId,
  SUBSCRIPTION_PROVIDER_NAMES,
  subscriptionName,
} from '#models/model-choice/index.ts';

// How several accounts of one provider are told apart.

/** In characters, however many bytes they take. */
export const ACCOUNT_NAME_MAX = 32;

const texts = {
  nameEmpty: { zh: '请输入名称', en: 'Enter a name' },
  nameMax: { zh: '最多 {n} 个字符', en: 'Up to {n} characters' },
  nameTaken: {
    zh: '已有同名的订阅账号，换一个名称',
    en: 'Another subscription already uses this name',
  },
} satisfies Record<string, TextPair>;

/** Why the service refused to change an account. */
const refusalTexts: Readonly<Record<string, TextPair>> = {
  name_invalid: {
    zh: '名称不能为空，最多 {n} 个字符',
    en: 'Name can’t be empty and can be up to {n} characters',
  },
  name_taken: texts.nameTaken,
  login_in_progress: {
    zh: '这一家还有一个登录在进行，请先完成或取消它再试',
    en: 'Another sign-in for this provider is in progress. Finish or cancel it, then try again.',
  },
  account_limit: {
    zh: '这一家的订阅账号已达上限，先断开一个再添加',
    en: 'You’ve reached the account limit for this provider. Disconnect one before adding another.',
  },
  runtime_outdated: {
    zh: '云主机需要先升级才能添加多个账号',
    en: 'Your cloud server needs an update before you can add more accounts',
  },
  use_key_connect: {
    zh: '这个订阅需要粘贴 Key 连接',
    en: 'This subscription connects with a pasted key',
  },
  key_invalid: {
    zh: 'Key 格式不对：不能为空、不能含空格，最多 512 个字符',
    en: 'Invalid key: it can’t be empty or contain spaces, and must be 512 characters or fewer',
  },
  not_key_subscription: {
    zh: '这个订阅不能用 Key 连接',
    en: 'This subscription can’t connect with a key',
  },
};

type Account = SubscriptionAccount;

/** The plan and whose it is, to stand beside the name. */
export function accountLabel({ provider, plan_label, account_hint }: Account): string {
  const plan = [providerName(provider), plan_label].filter(Boolean).join(' ');
  return account_hint ? `${plan} · ${account_hint}` : plan;
}

/** What a new account is called until the user says otherwise. */
export function uniqueAccountName(accounts: readonly Account[], provider: string): string {
  const taken = new Set(accounts.map((account) => subscriptionName(account).toLowerCase()));
  const base = providerName(provider);
  let name = base;
  for (let count = 2; taken.has(name.toLowerCase()); count += 1) name = `${base} (${count})`;
  return name;
}

export interface AccountNameCheck {
  name: string;
  accounts: readonly Account[];
  /** The account that is to be called so, if there is one yet. */
  accountId?: string;
}

/** Why an account can't be called that; empty when it can. */
export function validateAccountName(
  { name: typed, accounts, accountId = '' }: AccountNameCheck,
  t: Translate = formatZh,
): string {
  const name = typed.trim();
  if (!name) return t(texts.nameEmpty);
  if (Array.from(name).length > ACCOUNT_NAME_MAX) return t(texts.nameMax, { n: ACCOUNT_NAME_MAX });

  const ownId = subscriptionAccountId(accountId);
  const isTaken = accounts.some(
    (account) =>
      subscriptionAccountId(account.account_id) !== ownId &&
      subscriptionName(account).toLowerCase() === name.toLowerCase(),
  );
  return isTaken ? t(texts.nameTaken) : '';
}

/** The service's reason for a refusal, in words; null when the error tells none that is known. */
export function modelAccountErrorText(error: unknown, t: Translate): string | null {
  const text = lookUp(refusalTexts, refusalReason(error));
  return text ? t(text, { n: ACCOUNT_NAME_MAX }) : null;
}

/** Providers that this version doesn't know come first. */
export function sortAccountsByProvider(accounts: readonly Account[]): Account[] {
  const order = Object.keys(SUBSCRIPTION_PROVIDER_NAMES);
  return accounts.toSorted((a, b) => order.indexOf(a.provider) - order.indexOf(b.provider));
}
