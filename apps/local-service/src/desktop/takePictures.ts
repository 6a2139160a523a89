import { Monitor } from 'node-screenshots';

// Answers each message with what is on the screen that DISPLAY names, as PNG; with null while nothing
// has been drawn. A process of its own: the library finds the screen by the environment alone.
process.on('message', () => {
  const picture = Monitor.all()[0]!.captureImageSync();
  const pixels = picture.toRawSync();
  const isBlank = pixels.subarray(4).equals(pixels.subarray(0, -4));
  process.send!(isBlank ? null : picture.toPngSync());
});
