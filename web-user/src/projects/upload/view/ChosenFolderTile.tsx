import { useT } from '#kit/text/useT.ts';
import { Banner, Button, classNames, Icon, Status } from '#kit/ui/index.ts';
import { excludedSummary, formatUploadSize } from '../uploadSelection.ts';
import type { FolderChoice } from './useFolderChoice.ts';
import { viewTexts as texts } from './viewTexts.ts';

export interface ChosenFolderTileProps {
  choice: FolderChoice;
  /** Another folder is being dragged over it. */
  isOver: boolean;
  onChange: () => void;
}

export function ChosenFolderTile({ choice, isOver, onChange }: ChosenFolderTileProps) {
  const t = useT();
  const { name, configFiles, included, excluded, weight } = choice;
  const n = included.length.toLocaleString('en-US');
  const left = excludedSummary(excluded, t);
  return (
    <>
      <div className={classNames('up-folder', isOver && 'is-over')}>
        <span className="up-tile">
          <Icon name="folder" />
        </span>
        <div>
          <b className="cut">{name}</b>
          <small className="cut">
            ~/…/{name} · {t(texts.nFiles, { n })}
            {!weight && ` · ${t(texts.readingSizes)}`}
          </small>
          {configFiles.length > 0 ? (
            <small>
              {configFiles.map((file) => (
                <code key={file}>{file}</code>
              ))}
            </small>
          ) : (
            <small className="up-warn">{t(texts.noConfig)}</small>
          )}
        </div>
        <Button variant="plain" size="sm" onClick={onChange}>
          {t(texts.changeFolder)}
        </Button>
      </div>
      {weight && (
        <Status as="span" className="sr-only">
          {t(texts.willUpload, { n, size: formatUploadSize(weight.bytes) })}
          {left && t(texts.joinComma, { text: left })}
        </Status>
      )}
      {weight?.problem && (
        <Banner tone="danger">{t(texts.removeBig, { problem: t(weight.problem) })}</Banner>
      )}
      {included.length === 0 && <Banner tone="warning">{t(texts.nothingToUpload)}</Banner>}
    </>
  );
}
