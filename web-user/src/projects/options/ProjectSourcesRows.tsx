import type { ProjectSource } from '@qd/contracts/project.ts';
import { useState, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Banner, Icon, SettingsRow, Status } from '#kit/ui/index.ts';
import { projectTexts } from '../texts.ts';
import {
  AddFolderRow,
  AddRepositoryRow,
  PullButton,
  type AddFolderRowProps,
  type SourceNews,
} from './sourceActions.tsx';
import { SourceList, sourceName, SourceRow } from './SourceList.tsx';
import { projectSourcesTexts as texts } from './sourcesTexts.ts';

export interface ProjectSourcesRowsProps {
  projectId: string;
  sources: readonly ProjectSource[];
  /** The project lives in a folder of one computer. */
  localOnly: boolean;
  /** Of a local project: the name of its own folder. */
  rootName?: string;
  onAddFolder?: AddFolderRowProps['onAddFolder'];
  /** The project has other sources now, or newer files of them. */
  onChanged: () => void;
  /** Stands between the main sources and the repositories beside them. */
  between?: ReactNode;
  /** The ids of the sources that go with the next save. */
  removed: readonly string[];
  onRemove: (sourceId: string) => void;
}

/** Where a project's code comes from. What is removed here stays until the settings are saved. */
export function ProjectSourcesRows(props: ProjectSourcesRowsProps) {
  const { projectId, sources, localOnly, rootName, onAddFolder, onChanged, between } = props;
  const { removed, onRemove } = props;
  const t = useT();
  const [news, setNews] = useState<SourceNews>();

  const visible = sources.filter(({ source_id }) => !source_id || !removed.includes(source_id));
  const addRepository = (
    <AddRepositoryRow
      projectId={projectId}
      sources={sources}
      onChanged={onChanged}
      onNews={setNews}
    />
  );

  const [main, ...others] = visible;
  if (main ? main.kind === 'github' : !localOnly) {
    return (
      <>
        <SettingsRow title={t(texts.repos)} sub={t(texts.reposSub)} wide>
          <SourceList label={t(texts.reposList)}>
            {main ? (
              <SourceRow source={main} icon="github" isMain>
                {main.source_id && (
                  <PullButton
                    projectId={projectId}
                    source={main}
                    onChanged={onChanged}
                    onNews={setNews}
                  />
                )}
              </SourceRow>
            ) : (
              <li className="po-none">{t(texts.noRepo)}</li>
            )}
            {others.map((source) => (
              <SourceRow key={keyOf(source)} source={source} icon="branch" onRemove={onRemove} />
            ))}
            {addRepository}
          </SourceList>
        </SettingsRow>
        <NewsLine news={news} />
        {between}
      </>
    );
  }

  const folders = visible.filter((source) => source.kind !== 'github' && sourceName(source));
  return (
    <>
      <SettingsRow title={t(texts.folders)} sub={t(texts.foldersSub)} wide>
        {folders.length > 0 || rootName || onAddFolder ? (
          <SourceList label={t(texts.folders)}>
            {rootName && <SourceRow source={{ path: rootName }} icon="folder" />}
            {folders.map((source) => (
              <SourceRow
                key={keyOf(source)}
                source={source}
                icon="folder"
                onRemove={
                  source.kind === 'local_folder' || folders.length > 1 ? onRemove : undefined
                }
              />
            ))}
            {onAddFolder && (
              <AddFolderRow onAddFolder={onAddFolder} onChanged={onChanged} onNews={setNews} />
            )}
          </SourceList>
        ) : (
          <span className="po-none">{t(texts.noSource)}</span>
        )}
      </SettingsRow>
      {between}
      <SettingsRow title={t(texts.extra)} sub={t(texts.extraSub)} wide>
        <SourceList label={t(texts.extra)}>
          {visible
            .filter(({ kind }) => kind === 'github')
            .map((source) => (
              <SourceRow key={keyOf(source)} source={source} icon="branch" onRemove={onRemove} />
            ))}
          {addRepository}
        </SourceList>
      </SettingsRow>
      <NewsLine news={news} />
    </>
  );
}

function keyOf(source: ProjectSource): string {
  return source.source_id ?? sourceName(source);
}

function NewsLine({ news }: { news: SourceNews | undefined }) {
  const t = useT();
  if (!news) return null;
  return (
    <div className="po-news">
      {news.isFailure ? (
        <Banner tone="danger">{t(projectTexts.failed, { error: t(news.text) })}</Banner>
      ) : (
        <Status>
          <Icon name="check" size={14} />
          {t(news.text)}
        </Status>
      )}
    </div>
  );
}
