/*
 * Shows a folder upload as still pictures: first the tile for a chosen folder, then the steps at
 * various points of progress. Nothing is packed or sent, and the errors are built by hand and
 * passed in as data. Both parts take fixed props, so the samples hold still.
 */
import { ZhEnError } from '@qd/core/api/errors.ts';
import { PathTooLongError } from '#projects/upload/pack/tar.ts';
import type { UploadProgress } from '#projects/upload/view/folderUpload.ts';
import { ChosenFolderTile } from '#projects/upload/view/ChosenFolderTile.tsx';
import { UploadSteps } from '#projects/upload/view/UploadSteps.tsx';
import type { FolderChoice } from '#projects/upload/view/useFolderChoice.ts';
import '#projects/upload/view/upload.css';

const MEBIBYTE = 1024 * 1024;
/**
 * Shared by the samples past packing. With this total, 24.4 MiB sent is about 64 percent, and the
 * failed upload stops at 16 MiB, about 42 percent.
 */
const archive = { files: 1284, total: 38.2 * MEBIBYTE };

/**
 * While packing, `total` is 0, as the archive has no size yet. The long path has 55 characters but
 * 127 bytes in UTF-8, since each Chinese character takes three.
 */
const STEPS: UploadProgress[] = [
  { step: 'pack', files: 1284, total: 0, sent: 0 },
  { ...archive, step: 'up', sent: 24.4 * MEBIBYTE },
  { ...archive, step: 'imp', sent: archive.total },
  {
    ...archive,
    step: 'up',
    sent: 16 * MEBIBYTE,
    error: new ZhEnError({
      zh: '第 3 片上传失败（HTTP 403）',
      en: 'Chunk 3 failed to upload (HTTP 403)',
    }),
  },
  {
    ...{ step: 'pack', files: 1284, total: 0, sent: 0 },
    error: new PathTooLongError(`photos/harvest/${'老茶树'.repeat(12)}.tif`),
  },
];

/**
 * One empty file fills all 1284 places of the first choice. Its size problem is therefore stated
 * in `weight`, not measured.
 */
const file = { path: 'src/app.ts', file: new File([], 'app.ts') };
const CHOICES: FolderChoice[] = [
  {
    name: 'harvest-map',
    configFiles: ['package.json', 'Dockerfile'],
    included: Array.from({ length: 1284 }, () => file),
    excluded: [],
    weight: {
      bytes: 0,
      problem: {
        zh: 'photos/harvest.tif 有 148.0 MiB，超过单文件 100 MiB 上限',
        en: 'photos/harvest.tif is 148.0 MiB — over the 100 MiB per-file limit',
      },
    },
  },
  { name: 'keys', configFiles: [], included: [], excluded: [{ path: '.env', rule: 'sensitive' }] },
];

/** A folder on its way into a project: chosen, under way, failed. */
export default function Uploads() {
  // The step samples use their index as the key, which works because the list is constant.
  return (
    <div className="gal-line" style={{ alignItems: 'start', gap: 40 }}>
      {CHOICES.map((choice) => (
        <div key={choice.name} className="up" style={{ width: 520 }}>
          <ChosenFolderTile choice={choice} isOver={false} onChange={() => undefined} />
        </div>
      ))}
      {STEPS.map((progress, index) => (
        <div key={index} className="up" style={{ width: 520 }}>
          <UploadSteps progress={progress} name="harvest-map" folderName="harvest-map" />
        </div>
      ))}
    </div>
  );
}
