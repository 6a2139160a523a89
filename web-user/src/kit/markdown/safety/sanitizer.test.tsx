/*
 * Runs `sanitizeHtml` on a real DOM and compares the HTML that comes out. The first tables pin
 * what is kept, dropped or rewritten, for elements, attributes and addresses. The last one parses
 * the output again and looks at the resulting tree, because the string alone doesn't show what a
 * browser would make of it.
 */
import { describe, expect, it } from 'vitest';
import { sanitizeHtml } from './sanitizer.ts';

describe('sanitizeHtml', () => {
  // A forbidden element loses its tags but keeps its text, hence `Payb`; `style` and `script` lose
  // their contents too. Sizes have limits by unit: a width of 900 is over the 800 for pixels,
  // while 800 itself and 50% pass. A negative `em` and the named spaces pass on `mspace` alone, so
  // `mi` loses the same `-1em`.
  it.each([
    [
      '<p onclick="x()" style="position:fixed" class="md-fn app language-c++">a</p>',
      '<p class="md-fn language-c++">a</p>',
    ],
    [
      '<div role="dialog" aria-modal="true" data-index="3" data-kb-open="perm">a</div>',
      '<div>a</div>',
    ],
    [
      '<form action="/x"><button popovertarget="y">Pay</button><fieldset>b</fieldset></form>',
      'Payb',
    ],
    ['<style>*{}</style><script>x()</script>a', 'a'],
    ['<iframe src="https://evil.example">in</iframe><b>a</b>', 'in<b>a</b>'],
    [
      '<input type="text" value="a"><input type="CHECKBOX" checked onclick="x()" name="n">',
      '<input type="checkbox" disabled="" checked="">',
    ],
    [
      '<b id="location" name="cookie">a</b>',
      '<b name="user-content-cookie" id="user-content-location">a</b>',
    ],
    [
      '<table width="900" height="50%"><tbody><tr><td width="800">a</td></tr></tbody></table>',
      '<table height="50%"><tbody><tr><td width="800">a</td></tr></tbody></table>',
    ],
    [
      '<math><mspace width="-1em" height="veryverythickmathspace"></mspace><mi width="-1em">x</mi></math>',
      '<math><mspace width="-1em" height="veryverythickmathspace"></mspace><mi>x</mi></math>',
    ],
    [
      '<math><mspace depth="9999px"></mspace><mo lspace="-9em">+</mo><mstyle scriptlevel="-9" mathsize="4em">x</mstyle></math>',
      '<math><mspace></mspace><mo>+</mo><mstyle>x</mstyle></math>',
    ],
    [
      '<math><mpadded voffset="9em" lspace="-9em"><mi>x</mi></mpadded></math><hr size="9999">',
      '<math><mi>x</mi></math><hr>',
    ],
    ['<label for="composer">a</label><b tabindex="1">b</b>', 'a<b>b</b>'],
    [
      '<svg viewBox="0 0 1 1" onload="x()"><path d="M0 0"></path><use href="#a"></use><script>x()</script></svg>',
      '<svg viewBox="0 0 1 1"><path d="M0 0"></path></svg>',
    ],
    [
      '<details open ontoggle="x()"><summary>a</summary>b</details>',
      '<details open=""><summary>a</summary>b</details>',
    ],
  ])('turns %s into %s', (html, expected) => {
    expect(sanitizeHtml(html)).toBe(expected);
  });

  // `&#9;` is a tab by the time the address is checked, and URL parsers drop tabs, so the scheme
  // would still be `javascript:`. A refused address costs the element its `href`, `target` and
  // `rel`, but the text stays.
  it.each([
    [
      'https://a.example/',
      '<a href="https://a.example/" target="_blank" rel="noopener noreferrer">x</a>',
    ],
    ['java&#9;script:alert(1)', '<a>x</a>'],
    ['&nbsp;javascript:alert(1)', '<a>x</a>'],
    ['//evil.example', '<a>x</a>'],
    ['data:text/html,x', '<a>x</a>'],
  ])('links to %s as %s, and to an image there the same way', (address, expected) => {
    expect(sanitizeHtml(`<a href="${address}" target="top">x</a>`)).toBe(expected);
    // Compares the pieces of the tags as sets, so the order of the attributes doesn't count.
    const sameAttributes = (html: string | null) => html && new Set(html.split(/[\s<>]/));
    expect(sameAttributes(sanitizeHtml(`<img src="${address}" alt="x" onerror="x()">`))).toEqual(
      sameAttributes(expected),
    );
  });

  // The refused address leaves a bare `<a>`, and the word for an image fills it since there is no
  // `alt`.
  it('calls an image without a description an image', () => {
    expect(sanitizeHtml('<p><img src="javascript:x()"></p>')).toBe('<p><a>图片</a></p>');
  });

  // HTML that is written out and parsed again can become another tree. In a `textarea`, for one,
  // `</textarea>` ends the element even where it seems to stand inside a `title`.
  it.each([
    '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=x()&gt;">',
    '<noscript><p title="</noscript><img src=x onerror=x()>">',
    '<svg></p><style><a id="</style><img src=1 onerror=x()>">',
    '<form><math><mtext></form><form><mglyph><style></math><img src onerror=x()>',
    '<xmp><p title="</xmp><img src=x onerror=x()>">',
    '<noembed><img title="</noembed><img src onerror=x()>"></noembed>',
    '<template><img src=x onerror=x()></template>',
    '<textarea><img title="</textarea><img src onerror=x()>"></textarea>',
    '<svg><foreignobject><iframe srcdoc="<script>x()</script>"></iframe></foreignobject></svg>',
    '<a href="x" xlink:href="javascript:x()"><svg><a xlink:href="javascript:x()"><path d="M0"></path></a></svg></a>',
  ])('leaves nothing that runs after a second reading: %s', (html) => {
    const page = document.createElement('div');
    page.innerHTML = sanitizeHtml(html) ?? '';

    const elements = Array.from(page.querySelectorAll('*'));
    expect(
      elements.filter(({ localName }) => /^(?:img|iframe|script|style)$/.test(localName)),
    ).toEqual([]);
    // `^src` covers `srcdoc` and `srcset` as well, and `script:` finds such an address in an
    // attribute of any name, `xlink:href` included.
    const attributes = elements.flatMap((element) => Array.from(element.attributes));
    expect(
      attributes.filter(({ name, value }) => /^on|^src/.test(name) || value.includes('script:')),
    ).toEqual([]);
  });
});
