import { createStores } from '@qd/core/stores/index.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { AnnotationsChip } from '#session/attachments/annotations/AnnotationsChip.tsx';
import { MessageAttachments } from '#session/attachments/index.ts';
import type { PendingAttachment } from '#session/attachments/pending/pendingAttachment.ts';
import '#session/composer/composer.css';
import { AttachmentTray } from '#session/attachments/tray/AttachmentTray.tsx';

const PICTURE = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="640" height="400"><rect width="640" height="400" fill="teal"/><circle cx="320" cy="200" r="120" fill="gold"/></svg>`;

const file = (name: string, bytes: number) => new File([new Uint8Array(bytes)], name);
const entry = (id: number, fields: Partial<PendingAttachment>): PendingAttachment => ({
  id,
  file: file('trace.json', 3000),
  kind: 'attached_file',
  status: 'done',
  previewUrl: '',
  ...fields,
});

const ENTRIES = [
  entry(1, { kind: 'image', file: file('error-toast.png', 421_888), previewUrl: PICTURE }),
  entry(2, { status: 'uploading' }),
  entry(3, {
    status: 'uploading',
    isCopied: true,
    file: file('a-rather-long-name-of-a-file.csv', 9),
  }),
  entry(4, { status: 'converting', kind: 'image', file: file('IMG_2041.HEIC', 9) }),
  entry(5, { status: 'failed', error: 'Upload failed (403)', file: file('dump.sql', 9) }),
  entry(6, {
    kind: 'image',
    file: file('IMG_2040.jpg', 9),
    convertedFrom: 'HEIC',
    previewUrl: PICTURE,
  }),
  entry(7, { attachment: { kind: 'local_file', ref: '/home/a.pdf' }, file: file('a.pdf', 9) }),
];
const PROGRESS = createStore<{ byId: Record<string, number> }>({ byId: { 2: 0.64 } });

const NOTES = [
  { label: 'h1.title', text: 'Two lines, please', pos: { x: 10, y: 8, w: 60, h: 12 } },
  { text: '换成次要样式\n再往下移一点', pos: { x: 70, y: 80, w: 20, h: 6 } },
].map((note, index) => ({ id: `n${index}`, url: 'http://localhost', selector: 'h1', ...note }));

const SENT: AttachmentView[] = [
  { id: 'att_1', kind: 'image', name: 'error-toast.png', size: 421_888, previewUrl: PICTURE },
  { id: 'att_gone', kind: 'image', name: 'gone.png', size: 900 },
  { id: 'att_2', kind: 'attached_file', name: 'README.md', size: 1200 },
  { id: 'att_gone', kind: 'attached_file', name: 'gone.zip', size: 52_428_800 },
  { id: '/home/lin/report.pdf', kind: 'local_file' },
  { id: 'ann_1', kind: 'annotations', annotations: NOTES },
];

/** Files and pictures: on their way, and sent. */
export default function Attachments() {
  const [app] = useState(createApp);
  const [selectedId, setSelectedId] = useState<number | undefined>(1);
  return (
    <AppServicesProvider value={app}>
      <div className="gal-group">
        <h2>Tray</h2>
        <div className="cp">
          <AttachmentTray
            entries={ENTRIES}
            progress={PROGRESS}
            selectedId={selectedId}
            onRetry={setSelectedId}
            onRemove={setSelectedId}
            extra={<AnnotationsChip notes={NOTES} onEdit={noop} onRemove={noop} onClear={noop} />}
          />
        </div>
        <h2>Sent</h2>
        <MessageAttachments sessionId="s1" attachments={SENT} />
      </div>
    </AppServicesProvider>
  );
}

const noop = () => {};

/** A service that has none of the files. */
function createApp(): AppServices {
  const api = { call: () => Promise.reject(new Error('gone')) };
  return { api, stores: createStores() } as unknown as AppServices;
}
