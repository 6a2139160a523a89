import { lookUp } from '../../lookUp.ts';
import type { Language, TextPair } from '../../text.ts';
import type { EgressRecord, EgressTarget } from '../events/sessionEvent.ts';

const PRIVATE_MODEL_URL_MSG: TextPair = {
  zh: '自定义模型地址指向内网，云主机上不能访问内网地址',
  en: 'Your custom model URL points to a private network, which a cloud server can’t reach',
};

const OTHER_LABEL: TextPair = { zh: '受限地址', en: 'restricted address' };
const egressLabelTexts: Readonly<Record<string, TextPair>> = {
  metadata: { zh: '云厂商元数据', en: 'cloud metadata' },
  private: { zh: '内网', en: 'private network' },
  cgnat: { zh: '运营商级 NAT', en: 'carrier-grade NAT' },
  link_local: { zh: '链路本地', en: 'link-local' },
  platform: { zh: '云平台内部服务', en: 'cloud platform service' },
};

/** What the cloud server's network guard blocked, or that it did not work. */
export function egressGuardText(record: EgressRecord): TextPair {
  return record.kind === 'not_applied' ? notAppliedText(record) : blockedText(record);
}

function notAppliedText({ reason }: EgressRecord): TextPair {
  return {
    zh: `这台云主机的网络限制没有生效${reason ? `（${reason}）` : ''}，本轮照常进行`,
    en: `Network restrictions on this cloud server didn’t take effect${reason ? ` (${reason})` : ''}. This turn continues as usual`,
  };
}

function blockedText({ scope, targets = [], more }: EgressRecord): TextPair {
  const isWholeMachine = scope === 'machine';
  const hasModelUrl = targets.some((target) => target.model_base_url);
  const list = (language: Language, separator: string): string =>
    targets.map((target) => targetText(target, language)).join(separator);

  return {
    zh: joinParts(
      isWholeMachine && '这台云主机上',
      '已拦截访问内网 / 元数据地址',
      targets.length > 0 && `：${list('zh', '、')}`,
      more && `，另有 ${more} 次`,
      hasModelUrl && `。${PRIVATE_MODEL_URL_MSG.zh}`,
    ),
    en: joinParts(
      'Blocked access to private or metadata addresses',
      isWholeMachine && ' on this cloud server',
      targets.length > 0 && `: ${list('en', ', ')}`,
      more && `, plus ${more} more`,
      hasModelUrl && `. ${PRIVATE_MODEL_URL_MSG.en}`,
    ),
  };
}

function targetText({ addr, port, label, count }: EgressTarget, language: Language): string {
  // Brackets keep an IPv6 address apart from the port.
  const host = addr.includes(':') ? `[${addr}]` : addr;
  const kind = (lookUp(egressLabelTexts, label) ?? OTHER_LABEL)[language];
  return language === 'zh'
    ? `${host}:${port}（${kind}）×${count}`
    : `${host}:${port} (${kind}) ×${count}`;
}

function joinParts(...parts: (string | number | false | undefined)[]): string {
  return parts.filter(Boolean).join('');
}
