/*
 * Draws the pictures of a media row, with a caption if there is one. `useSigners` turns the kind
 * of each picture into a function that asks the service for its address, and `MediaImage` gets
 * that function as `sign`. Drawing the figure makes no request itself; the call runs when `sign`
 * is called.
 */
import { selectSession } from '@qd/core/stores/sessions.ts';
import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { use, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon } from '#kit/ui/index.ts';
import { UserContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import type { SignUrl } from '../signedUrls.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import './MediaFigure.css';
import { MediaImage } from './MediaImage.tsx';

/** The pictures of an agent's message. */
export function MediaFigure({ row: { images, caption } }: RowProps<'media'>) {
  const t = useT();
  const { sessionId = '' } = use(UserContext);
  const signerOf = useSigners(sessionId);
  // `signerOf` makes a new function at each call. Keeping the list holds each `sign` the same
  // between drawings until the pictures or the signer change.
  const signed = useMemo(
    () => images.map((image) => ({ ...image, sign: signerOf(image) })),
    [images, signerOf],
  );

  return (
    <figure className="cx-media">
      <div className={classNames('cx-mg', signed.length > 1 && 'two')}>
        {signed.map(({ id, kind, name, sign }) => (
          <MediaImage
            key={id}
            cacheKey={[sessionId, kind, id].join('\0')}
            sign={sign}
            alt={name || id.split('/').at(-1) || t(texts.mediaAlt)}
          />
        ))}
      </div>
      {caption && (
        <figcaption>
          <Icon name="image" size={13} />
          <span>{caption}</span>
        </figcaption>
      )}
    </figure>
  );
}

/** How to get the address of a picture: of a file in the project, or of one kept with the session. */
function useSigners(sessionId: string): (image: AttachmentView) => SignUrl | undefined {
  const { api, stores } = useAppServices();
  const projectId = useStore(
    stores.sessions,
    (state) => selectSession(sessionId)(state)?.project_id,
  );

  // A new signer comes with another session, or once the store knows the project.
  return useMemo(
    () =>
      ({ kind, id }) => {
        // A file is found by its project and path. While the session isn't in the store there is
        // no project id, and the file falls through to `undefined`.
        if (kind === 'file' && projectId) {
          const request = { project_id: projectId, path: id };
          // Each call asks again, so a later one can bring a new address.
          return async () => (await api.call('preview.OpenFile', request)).url;
        }
        if (kind === 'image' && sessionId) {
          const request = { session_id: sessionId, attachment_id: id };
          return async () => (await api.call('session.GetAttachmentURL', request)).url;
        }
        return undefined;
      },
    [api, sessionId, projectId],
  );
}
