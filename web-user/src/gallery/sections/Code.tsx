/*
 * Shows a patch and a source file, each once at a normal length and once at an extreme one. The
 * long texts are generated, and the patches parsed, while the module loads, so rendering only
 * passes finished data to the line views.
 */
import type { TextPair } from '@qd/core/text.ts';
import { Fragment } from 'react';
import { diffLines } from '#app/sessions/index.ts';
import { codeLanguageOf, PatchLines, SourceLines } from '#kit/code-view/index.ts';
import { createHighlighter } from '#kit/highlight/createHighlighter.ts';
import { useT } from '#kit/text/useT.ts';
import { SOURCE } from './documentTexts.ts';

const texts = {
  patch: { zh: '改动', en: 'Changes' },
  longPatch: { zh: '五万行的改动', en: 'Changes of 50,000 lines' },
  source: { zh: '源码', en: 'A source file' },
  longSource: {
    zh: '两万行的源码，有一行特别长',
    en: 'A source file of 20,000 lines, one very long',
  },
} satisfies Record<string, TextPair>;

/**
 * In this template `\\` yields one backslash and `\t` a real tab, so the patch contains a
 * tab-indented line and the usual marker for a file without a final newline.
 */
const PATCH = diffLines(`diff --git a/src/orders/reserve.ts b/src/orders/reserve.ts
index 4b1a0c2..91d77fe 100644
--- a/src/orders/reserve.ts
+++ b/src/orders/reserve.ts
@@ -12,7 +12,12 @@ export async function reserve(order: Order)
   const grams = new Map<TeaId, number>();
   for (const line of order.lines) {
-    await stock.take(line.tea, line.grams);
+    for (const tea of teasOf(line)) {
+      grams.set(tea.id, (grams.get(tea.id) ?? 0) + tea.grams);
+    }
   }
-  return { ok: true };
+  const short = await stock.takeAll(grams);
+  if (short.length > 0) throw new Error('库存不足，请先补货，再确认这份订单里的每一种茶叶：' + short.map(({ name }) => name).join('、'));

+\treturn { ok: true };
 }
\\ No newline at end of file`);

/**
 * Each of the 25,000 steps adds a removed and an added line, 50,000 in all. Step 3 turns "龙井 3 克"
 * into "龙井 6 克".
 */
const LONG_PATCH = diffLines(
  `@@ -1,25000 +1,25000 @@\n${Array.from({ length: 25_000 }, (_, index) => {
    return `-  "tea-${index}": "龙井 ${index} 克",\n+  "tea-${index}": "龙井 ${index * 2} 克",`;
  }).join('\n')}`,
);

/**
 * `repeat` drops the fraction: a SOURCE of 30 lines would be repeated 666 times, giving 19,980
 * lines. The closing line holds a million digits.
 */
const LONG_SOURCE =
  `${SOURCE}\n`.repeat(20_000 / SOURCE.split('\n').length) +
  `const data = '${'0123456789'.repeat(100_000)}';\n`;

/**
 * One highlighter serves both source views and outlives rerenders.
 */
const highlighter = createHighlighter();

/** Patches and source files, short and as long as they get. */
export default function Code() {
  const t = useT();
  return (
    <>
      <div className="gal-group">
        <h2>{t(texts.patch)}</h2>
        <PatchLines label={t(texts.patch)} lines={PATCH} />
        <h2>{t(texts.longPatch)}</h2>
        <PatchLines label={t(texts.longPatch)} lines={LONG_PATCH} />
      </div>
      <div className="gal-group">
        {[[texts.source, SOURCE] as const, [texts.longSource, LONG_SOURCE] as const].map(
          ([name, text]) => (
            <Fragment key={name.en}>
              <h2>{t(name)}</h2>
              <SourceLines
                label={t(name)}
                text={text}
                lang={codeLanguageOf('src/berths.ts')}
                highlighter={highlighter}
              />
            </Fragment>
          ),
        )}
      </div>
    </>
  );
}
