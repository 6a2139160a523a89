import { ZhEnError } from '@qd/core/api/errors.ts';
import { formatPair } from '@qd/core/text.ts';
import { uploadTexts as texts } from '../uploadTexts.ts';

/** The folder can't be packed as it was chosen. The same files fail each time: only choosing again helps. */
export abstract class ChosenFileError extends ZhEnError {
  abstract readonly path: string;
}

/** The browser lets go of a file that changes after it was chosen. */
export class UnreadableFileError extends ChosenFileError {
  override name = 'UnreadableFileError';
  readonly path: string;

  constructor(path: string, options?: ErrorOptions) {
    super(formatPair(texts.unreadable, { path }), options);
    this.path = path;
  }
}
