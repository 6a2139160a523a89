import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  ConnectorLogo,
  Icon,
  InfoTip,
  LoadingIndicator,
  LoadingRow,
  PageTitle,
  Select,
  SettingsRow,
  SettingsSection,
  Switch,
} from '#kit/ui/index.ts';

const texts = {
  title: { zh: '连接器', en: 'Connectors' },
  desc: {
    zh: '连接外部账号，让云端任务以你的身份工作。',
    en: 'Connect accounts, so that cloud tasks can work there as you.',
  },
  code: { zh: '代码', en: 'Code' },
  codeHint: { zh: '仓库与拉取请求', en: 'Repositories and pull requests' },
  githubSub: {
    zh: '访问仓库、推送分支、创建拉取请求',
    en: 'Repo access, pushing branches and opening PRs',
  },
  notify: { zh: '任务完成时通知我', en: 'Notify me when a task is done' },
  notifySub: { zh: '只在窗口不在前台时', en: 'Only while the window is in the background' },
  language: { zh: '语言', en: 'Language' },
  noChanges: { zh: '这个对话还没有改动', en: 'No changes in this chat yet' },
  noChangesSub: {
    zh: 'AI 修改代码后，文件和差异会显示在这里',
    en: 'Files and diffs show up here once AI edits code',
  },
} satisfies Record<string, TextPair>;

export default function Blocks() {
  const t = useT();
  return (
    <>
      <div className="gal-group">
        <PageTitle
          title={t(texts.title)}
          desc={t(texts.desc)}
          info={<InfoTip label={t(commonWords.learnMore)}>{t(texts.desc)}</InfoTip>}
          actions={<Button variant="primary">{t(commonWords.add)}</Button>}
        />
        <SettingsSection
          title={t(texts.code)}
          hint={t(texts.codeHint)}
          actions={<Button size="sm">{t(commonWords.refresh)}</Button>}
        />
        <div className="sgroup">
          <SettingsRow
            title="GitHub"
            sub={t(texts.githubSub)}
            logo={<ConnectorLogo name="github" />}
          >
            <Button variant="plain">{t(commonWords.connect)}</Button>
          </SettingsRow>
          <SettingsRow title={t(texts.notify)} sub={t(texts.notifySub)} icon={<Icon name="bell" />}>
            <Switch checked label={t(texts.notify)} onChange={() => undefined} />
          </SettingsRow>
          <SettingsRow title={t(texts.language)}>
            <Select
              aria-label={t(texts.language)}
              value="zh"
              options={[{ value: 'zh', label: '简体中文' }]}
              onChange={() => undefined}
            />
          </SettingsRow>
          <LoadingRow />
        </div>
        <LoadingRow card />
      </div>
      <div className="gal-group">
        <div className="empty">
          <Icon name="branch" size={22} />
          <b>{t(texts.noChanges)}</b>
          {t(texts.noChangesSub)}
        </div>
        <LoadingIndicator fill label={t(commonWords.loadingEllipsis)} />
      </div>
    </>
  );
}
