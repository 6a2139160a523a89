import { expect, it } from 'vitest';
import { decodeEntities } from './entities.ts';

it.each([
  ['a &amp;&lt;b&gt; &#169; &#x1F600;', 'a &<b> © 😀'],
  ['&CHECK; &AMP;amp;', '✓ &amp;'],
  ['&#0; &#xD800; &#x110000;', '\uFFFD \uFFFD \uFFFD'],
  ['&euro; &constructor; &amp R&D', '&euro; &constructor; &amp R&D'],
])('reads %s as %s', (text, expected) => {
  expect(decodeEntities(text)).toBe(expected);
});
