import { beforeEach, expect, it } from 'vitest';
import { initI18n, setLanguage } from '#kit/text/language.ts';
import { attachmentPolicy, type AttachmentSettings } from '../attachmentSettings.ts';
import { admitAttachments, notAddedNotice, withoutFolders } from './admission.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const MB = 1024 * 1024;
const file = (name: string, size = 1) => {
  const type = name.endsWith('.png') ? 'image/png' : '';
  return Object.defineProperty(new File([], name, { type }), 'size', { value: size });
};
const policy = (settings: Partial<AttachmentSettings> = {}) =>
  attachmentPolicy({ images: true, ...settings });
const admit = (files: File[], settings?: Partial<AttachmentSettings>) => {
  const { accepted, notice } = admitAttachments([], files, policy(settings));
  return [accepted.map((item) => item.file.name).join(' '), notice];
};

it.each([
  { file: file('a.png', 6 * MB), notice: 'a.png exceeds 5 MB. Choose a smaller file.' },
  { file: file('a.pdf', 6 * MB), notice: null },
  { file: file('a.pdf', 26 * MB), notice: 'a.pdf exceeds 25 MB. Choose a smaller file.' },
  { file: file('a.pdf', 0), notice: '“a.pdf” is empty' },
  { file: file('a.pdf', 300 * MB), localRef: true, notice: null },
  { file: file('a.pdf', 0), localRef: true, notice: '“a.pdf” is empty' },
  {
    file: file('a.png', 6 * MB),
    localRef: true,
    notice: 'a.png exceeds 5 MB. Choose a smaller file.',
  },
  {
    file: file('a.png'),
    images: false,
    notice: '“a.png” not added: This agent doesn’t support images',
  },
  { file: file('a.pdf'), files: false, filesReason: 'why', notice: '“a.pdf” not added: why' },
  {
    file: file('a.heic'),
    files: false,
    notice:
      '“a.heic” not added: This browser can’t convert this format to JPEG. Convert it to JPEG or PNG first',
  },
])(
  'answers $file.name of $file.size bytes with “$notice”',
  ({ file: offered, notice, ...settings }) => {
    expect(admit([offered], settings)).toEqual([notice ? '' : offered.name, notice]);
  },
);

it('takes ten files and 100 MB, and names the rest in one line', () => {
  const many = Array.from({ length: 12 }, (_, at) => file(`${at}.png`));
  expect(admit(many)).toEqual([
    '0.png 1.png 2.png 3.png 4.png 5.png 6.png 7.png 8.png 9.png',
    '“10.png”, “11.png” not added: up to 10 attachments at a time',
  ]);
  const large = ['a', 'b', 'c', 'd', 'e'].map((name) => file(name, 24 * MB));
  const offered = [file('0.png', 6 * MB), ...large, file('small')];
  expect(admit(offered)).toEqual([
    'a b c d small',
    '0.png exceeds 5 MB. Choose a smaller file; “e” not added: attachments can total up to 100 MB',
  ]);
  setLanguage('zh');
  expect(admit(offered)[1]).toBe(
    '0.png 超过 5 MB，请选择较小的文件；“e”未添加：附件合计不超过 100 MB',
  );
});

it('names what came while nothing could be attached, by reason', () => {
  const off = policy({ images: false, files: false, imagesReason: 'no eyes', filesReason: 'no' });
  const files = [file('a.png'), file('b.pdf'), file('c.TIFF')];
  expect(notAddedNotice(files, off)).toBe(
    '“a.png”, “c.TIFF” not added: no eyes; “b.pdf” not added: no',
  );
});

it('leaves folders out, which the browser lists among the files', () => {
  const files = [file('notes'), file('a.png')];
  const items = [
    { kind: 'string', webkitGetAsEntry: () => null },
    { kind: 'file', webkitGetAsEntry: () => ({ isDirectory: true }) },
    { kind: 'file', webkitGetAsEntry: () => ({ isDirectory: false }) },
  ];
  expect(withoutFolders(files, items as unknown as DataTransferItemList)).toEqual({
    files: files.slice(1),
    notice: '“notes” not added: Only regular files can be added (not folders or symbolic links)',
  });
});
