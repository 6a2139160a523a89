import { drawThumbnail, type ThumbReply, type ThumbRequest } from './drawThumbnail.ts';

// Pictures are drawn here, so that the page stays free while it gets ten large ones.

onmessage = async ({ data }: MessageEvent<ThumbRequest>) => {
  const reply = (message: ThumbReply) => postMessage(message);
  const { id, ...request } = data;
  try {
    reply({ id, blob: await drawThumbnail(request) });
  } catch (error) {
    reply({ id, error: error instanceof Error ? error.message : String(error) });
  }
};
