import { drawThumbnail, type ThumbReply, type ThumbRequest } from './drawThumbnail.ts';

// Pictures are drawn here, so that the page stays free while it gets ten large ones. They take turns:
// decoded together, they would keep every core from the page, and fill the memory.

let lastTurn = Promise.resolve();

onmessage = ({ data }: MessageEvent<ThumbRequest>) => {
  lastTurn = lastTurn.then(async () => postMessage(await replyTo(data)));
};

async function replyTo({ id, ...request }: ThumbRequest): Promise<ThumbReply> {
  try {
    return { id, blob: await drawThumbnail(request) };
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) };
  }
}
