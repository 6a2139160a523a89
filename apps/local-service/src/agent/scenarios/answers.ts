import { call, say, status, think, turn } from '../scenario.ts';

/** Thinking of all lengths. */
export const thinking = turn(
  think({ zh: '先看看最近改了什么。', en: 'First, what changed lately?' }, 900),
  call(
    'log',
    'Bash',
    { command: 'git log --oneline -3' },
    'e41c2aa Fix totals\n90b1f7d Add notes\n1f02c3e Start',
  ),
  think(
    {
      zh: '总价的修复在最后一次提交里。它把折扣放在税之前算，而发票要求先算税。两种顺序在多数订单上结果相同，只有折扣和税率都不是整数时才差一分钱，所以测试没有发现。需要找出受影响的订单，再决定改哪一边。',
      en: 'The last commit fixed the totals. It takes the discount off before tax, while invoices want tax first. For most orders both ways give the same result. They differ by a cent only when neither the discount nor the tax rate is a round number, which is why the tests missed it. I need to find the orders concerned before deciding which side to change.',
    },
    4_200,
  ),
  think('', 3_400),
  think({ zh: '核对折扣和税的顺序。', en: 'Checking the order of discount and tax.' }, 3_100, {
    summary_only: true,
  }),
  say({
    zh: '问题在折扣和税的先后顺序：发票先算税，新代码先减折扣，部分订单会差一分钱。',
    en: 'The cause is the order of discount and tax: invoices add tax first, the new code takes off the discount first, and some orders end up a cent apart.',
  }),
);

/** Every kind of Markdown that answers contain, and the sources they rest on. */
export const markdown = turn(
  call(
    'search',
    'WebSearch',
    { query: 'http cache stale-while-revalidate' },
    'https://www.rfc-editor.org/rfc/rfc5861',
  ),
  say({
    zh: `## 缓存方案

商品页 **90%** 的请求可以直接用缓存，库存除外。建议分成两层：

1. 页面外壳缓存 10 分钟
2. 库存每次都取最新值
   - 失败时显示上一次的数字
   - 同时标注“可能已变化”

| 内容 | 缓存时间 | 过期后 |
| --- | ---: | --- |
| 页面外壳 | 10 分钟 | 先用旧的，后台更新 |
| 商品图片 | 30 天 | 文件名带版本号 |
| 库存 | 不缓存 | — |

\`\`\`js
response.headers.set('cache-control', 'max-age=600, stale-while-revalidate=60');
\`\`\`

> 不要缓存带 \`Set-Cookie\` 的回应，否则用户会看到别人的购物车。

- [x] 确认哪些页面与用户无关
- [ ] 给图片加版本号

十次请求里一次等 420 毫秒，其余只等 35 毫秒，平均约 74 毫秒。规范见 [RFC 5861](https://www.rfc-editor.org/rfc/rfc5861)。`,
    en: `## Caching the shop

**90%** of the product page can come from a cache; stock can’t. I suggest two layers:

1. Keep the page’s frame for 10 minutes
2. Ask for the stock every time
   - if that fails, show the last number
   - and say that it may have changed

| Content | Kept for | Then |
| --- | ---: | --- |
| Page frame | 10 min | old one first, refresh behind it |
| Photos | 30 days | a new file name |
| Stock | never | — |

\`\`\`js
response.headers.set('cache-control', 'max-age=600, stale-while-revalidate=60');
\`\`\`

> Never cache an answer with \`Set-Cookie\`, or people will see each other’s baskets.

- [x] Find the pages that are the same for everyone
- [ ] Put versions into the photos’ names

One request in ten waits 420 ms, the others 35 ms: about 74 ms on average. The rules are in [RFC 5861](https://www.rfc-editor.org/rfc/rfc5861).`,
  }),
  status({
    status: 'turn_completed',
    sources: [
      { kind: 'web', url: 'https://www.rfc-editor.org/rfc/rfc5861', title: 'RFC 5861' },
      { kind: 'file', url: 'src/server.js', title: 'server.js' },
    ],
  }),
);

/** Names files of the tea shop by their paths, in words and as a picture. */
export const projectPicture = say({
  zh: `项目的说明里有一张每月订单的图：

![每月订单](docs/orders.png)

图由 \`src/orders.js\` 的数字生成，价格见 \`src/products.js:3\`，说明在 \`README.md\`。`,
  en: `The project’s notes have a chart of the orders:

![Orders a month](docs/orders.png)

It comes from the numbers of \`src/orders.js\`. Prices are in \`src/products.js:3\`, the notes in \`README.md\`.`,
});

/** An answer that comes with pictures, and shows one of the project’s own. */
export const pictures = turn(
  call('measure', 'Bash', { command: 'node tools/measure.js --runs 8' }, '8 runs, median 212 ms', {
    ms: 1_500,
  }),
  {
    ...say({
      zh: '缓存前后的响应时间（毫秒），各测了 8 次：',
      en: 'Response times before and after caching, in milliseconds, 8 runs each:',
    }),
    charts: {
      'before.png': [412, 438, 405, 467, 421, 398, 444, 430],
      'after.png': [214, 208, 231, 199, 212, 220, 205, 216],
    },
  },
  projectPicture,
);

/** A minute of work with little to draw: time to queue, steer and stop. */
export const long = turn(
  think({ zh: '一个文件一个文件地看。', en: 'One file after the other.' }, 900),
  ...Array.from({ length: 12 }, (_, index) =>
    call(`file${index}`, 'Read', { file_path: `src/part${index + 1}.js` }, 'export {};', {
      ms: 4_600,
    }),
  ),
  say({ zh: '十二个文件都看完了，没有问题。', en: 'All twelve files are fine.' }),
);
