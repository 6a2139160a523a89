/**
 * Where the page is laid out as on a phone, upright or on its side. Scripts ask `media.ts`, and style
 * sheets `@media (--narrow)`. The keyboard of a tablet takes as much height, and must not turn the page
 * around: nothing that wide which is led by finger is a phone.
 */
export const NARROW_QUERY =
  '((max-width: 767px) or ((max-height: 479px) and ((max-width: 959px) or (pointer: fine))))';
