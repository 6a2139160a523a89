/*
 * Connects the image resolver to React and holds which picture is open. The timeline gets the two
 * functions, and the caller renders the lightbox, which is undefined while nothing is open.
 */
import { useMemo, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ImageLightbox } from '../../attachments/index.ts';
import type { TimelineProps } from '../../timeline/index.ts';
import { createImageResolver, type ProjectFolder } from './projectImages.ts';

export interface ProjectImages extends Required<Pick<TimelineProps, 'resolveImage' | 'openImage'>> {
  /** Shows the opened picture. */
  lightbox: ReactNode;
}

/** The pictures of the project that the agent names by their paths. */
export function useProjectImages({ sessionId, projectId, workdir }: ProjectFolder): ProjectImages {
  const { api } = useAppServices();
  // Each resolver has its own store of pictures, so a new one on every render would ask for them
  // all again. Another session, project or folder starts with an empty store.
  const resolveImage = useMemo(
    () => createImageResolver(api, { sessionId, projectId, workdir }),
    [api, sessionId, projectId, workdir],
  );
  const [opened, setOpened] = useState<{ url: string; name: string }>();
  return {
    resolveImage,
    openImage: useMemo(() => (url: string, name: string) => setOpened({ url, name }), []),
    lightbox: opened && <ImageLightbox {...opened} onClose={() => setOpened(undefined)} />,
  };
}
