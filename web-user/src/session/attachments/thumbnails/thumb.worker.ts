import { drawThumbnail, type ThumbReply, type ThumbRequest } from './drawThumbnail.ts';

// Pictures are drawn here, so that the page stays free while it gets ten large ones. Three at a time:
// decoded all at once, they would keep every core from the page, and fill the memory.

const lanes = Array.from({ length: 3 }, () => Promise.resolve());

onmessage = ({ data }: MessageEvent<ThumbRequest>) => {
  const lane = data.id % lanes.length;
  lanes[lane] = lanes[lane]!.then(async () => postMessage(await replyTo(data)));
};

async function replyTo({ id, ...request }: ThumbRequest): Promise<ThumbReply> {
  try {
    return { id, blob: await drawThumbnail(request) };
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) };
  }
}
