/*
 * Supplies the sample texts, in Chinese and English, from which longSession builds its exchanges.
 * One exchange draws from the lists of one language: a request and a thought, then either a step
 * title and shuffled blocks joined into an answer, or a single block followed by an error. The
 * draws depend on the length of each list, so adding or removing an entry changes what a given
 * seed produces. The file names are shared by both languages and serve the tool calls as well as
 * the texts.
 */
import type { Language } from '../../operation.ts';

/** What the user asks for, and the parts that the long session's answers are put together from. */
interface Passages {
  /**
   * Filled in before use, so {file} and {n} work here as they do in blocks.
   */
  requests: string[];
  /**
   * Passed on as they stand: a {file} in here, in steps or in errors would stay in the session
   * unreplaced.
   */
  thoughts: string[];
  /**
   * Titles for the completed step of an exchange that succeeds; a failed one gets no step event.
   */
  steps: string[];
  /**
   * Used as the message of the error event, which comes in about 1 exchange in 15.
   */
  errors: string[];
  /** Whole Markdown blocks. `{file}` and `{n}` differ each time. */
  blocks: string[];
}

/**
 * Each language needs a block that starts with a plain sentence: answers open with the first
 * shuffled block that doesn't begin with #, |, > or a backtick, and without one the text would
 * start out empty. In a failed exchange a block stands alone, so each has to make sense by itself,
 * with its table or code fence complete. One fill puts the same path and the same number, from 3
 * to 62, at every placeholder of a block: with 12 drawn, the English text reads “12 products, 12
 * queries”.
 */
export const passages: Record<Language, Passages> = {
  zh: {
    requests: [
      '优惠券和满减一起用时，总价不对',
      '商品列表太慢了，先看看慢在哪里',
      '下单失败时给顾客一个说得清楚的提示',
      '给订单加上备注，最多 200 字',
      '测试偶尔会失败，帮我找出原因',
      '把日期统一成 ISO 格式',
      '库存为 0 的商品不要再出现在首页',
      '整理一下 {file}，太长了',
      '导出上个月的订单，财务要用',
    ],
    thoughts: [
      '先复现问题，再看最近的改动。金额都以分为单位，问题多半出在四舍五入的位置。',
      '列表接口每个商品都查一次库存，一共几十次查询。合并成一次就够了。',
      '这里有两处写法不同但意思相同的校验，应该只留一处。',
      '测试依赖当前时间，所以只在月底失败。把时钟作为参数传进去就稳定了。',
      '改动不大，但会影响导出的格式，需要先确认谁在用这个文件。',
    ],
    steps: ['查看相关代码', '修改并运行测试', '核对改动', '补上缺少的测试', '清理重复的校验'],
    errors: ['模型暂时繁忙，请稍后再试', '测试数据库连接超时'],
    blocks: [
      '问题找到了，在 `{file}` 第 {n} 行附近：优惠先按整单计算，再平摊到每件商品，平摊时四舍五入了两次，所以有些订单会差一分钱。现在改成先平摊、最后只取整一次，差额记在金额最大的那件商品上，总和始终等于顾客实际支付的金额。',
      '### 改动\n\n1. `{file}`：总价只在最后取整\n2. 校验集中到一个函数，下单和改单共用\n   - 数量必须是 1 到 99 的整数\n   - 已下架的商品会给出明确的提示\n3. 新增 {n} 个测试，覆盖边界金额',
      '| 场景 | 改动前 | 改动后 |\n| --- | ---: | ---: |\n| 单件商品 | 128.00 | 128.00 |\n| 满 200 减 20 | 235.99 | 236.00 |\n| 满减加优惠券 | 225.98 | 226.00 |\n| 数量为 {n} | 报错 | 正常 |',
      '```js\nexport function splitDiscount(items, discount) {\n  const total = items.reduce((sum, item) => sum + item.price * item.count, 0);\n  // 差额记在最大的一项上，总和不变。\n  return items.map((item) => Math.floor((discount * item.price * item.count) / total));\n}\n```',
      '慢的原因是每个商品单独查询一次库存，{n} 个商品就是 {n} 次查询。合并成一次之后，首页的平均响应时间从 420 毫秒降到 65 毫秒，数据库的负载也低了很多。图片没有动，它们已经由浏览器缓存。',
      '需要你确认的有两点：\n\n- [ ] 旧订单要不要按新规则重新计算？我建议不要，发票已经开出去了\n- [ ] 提示语里的“客服”是否要带上电话\n- [x] 线上配置不用改',
      '测试全部通过，共 {n} 项，用时 1.8 秒。之前偶尔失败的那一项依赖当前日期，只在月底出错；现在时钟由测试传入，连续跑了五十遍都没有再失败。`{file}` 里对应的注释也更新了。',
      '金额的舍入规则可以参考 [RFC 8259](https://www.rfc-editor.org/rfc/rfc8259) 里对数字的说明，以及项目里的 [价格约定](docs/prices.md)。两份文档的结论一致：**内部一律用整数分**，只在显示时转换成元。',
      '> 注意：导出文件的第一行多了一列“备注”。财务的表格如果按列号取数，需要跟着往后移一列；按列名取数则不受影响。',
      '顺手发现 `{file}` 里还有一处类似的写法，暂时没有改：它只在后台报表里使用，误差不会传到订单里。如果你希望一起处理，我可以另开一次提交，方便单独回退。改动前后的数据我会各导出一份，对比之后再合并到主分支。',
      '#### 怎么验证\n\n运行 `npm test`，然后在本地下一单：选两份龙井，再用一张 10 元的优惠券，总价应该是 **226.00** 元。以前这里会显示 225.98 元，付款时又变成 226.00 元，顾客会以为多收了钱。',
    ],
  },
  en: {
    requests: [
      'The total is wrong when a voucher meets a discount',
      'The product list is slow. Find out where the time goes',
      'Tell customers clearly why an order failed',
      'Add a note to orders, 200 characters at most',
      'One test fails now and then. Why?',
      'Use ISO dates everywhere',
      'Products without stock should leave the front page',
      '{file} has grown too long. Tidy it up',
      'Export last month’s orders for the accountants',
    ],
    thoughts: [
      'I’ll reproduce it first and then look at the latest changes. Amounts are kept in cents, so rounding is the likely place.',
      'The list asks for the stock of every product by itself. One query for all of them will do.',
      'Two checks here are written differently but mean the same. One of them should go.',
      'The test depends on today’s date and fails only at the end of a month. With the clock as an argument it will be steady.',
      'The change is small, but it touches the export. I need to know who reads that file.',
    ],
    steps: [
      'Read the code concerned',
      'Change it and run the tests',
      'Check the changes',
      'Add the missing tests',
      'Remove a duplicate check',
    ],
    errors: ['The model is overloaded right now', 'The test database didn’t answer in time'],
    blocks: [
      'The cause sits near line {n} of `{file}`: the discount was worked out for the whole order, shared among the products, and rounded twice on the way. Some orders ended up a cent apart. Now it’s shared first and rounded once, with the rest on the largest item, so the parts always add up to what the customer pays.',
      '### Changes\n\n1. `{file}`: the total is rounded once, at the end\n2. One function checks new and changed orders alike\n   - counts are whole numbers from 1 to 99\n   - products that are gone get a message of their own\n3. {n} new tests for amounts at the limits',
      '| Case | Before | After |\n| --- | ---: | ---: |\n| One product | 128.00 | 128.00 |\n| 20 off from 200 | 235.99 | 236.00 |\n| Discount and voucher | 225.98 | 226.00 |\n| {n} of one kind | error | fine |',
      '```js\nexport function splitDiscount(items, discount) {\n  const total = items.reduce((sum, item) => sum + item.price * item.count, 0);\n  // The largest item takes the rest, so that the sum stays the same.\n  return items.map((item) => Math.floor((discount * item.price * item.count) / total));\n}\n```',
      'Every product asked for its stock separately: {n} products, {n} queries. With a single one the front page answers in 65 ms instead of 420 ms on average, and the database has far less to do. I left the pictures alone, since browsers keep them anyway.',
      'Two things need your word:\n\n- [ ] Should old orders follow the new rule? I’d leave them, their invoices are out\n- [ ] Does “support” in the message need a phone number?\n- [x] No settings change in production',
      'All {n} tests pass in 1.8 seconds. The one that failed now and then depended on the date and broke at the end of a month. It gets its clock from the test now, and fifty runs in a row went through. I updated the comment in `{file}` as well.',
      'For the rounding rules see [RFC 8259](https://www.rfc-editor.org/rfc/rfc8259) on numbers and our own [notes on prices](docs/prices.md). Both say the same: **keep whole cents inside** and turn them into a price only for display.',
      '> The export has a new column, “Note”, in second place. Sheets that read columns by number need to move on by one; those that go by name keep working.',
      'There is a similar line in `{file}` that I didn’t touch. Only a report uses it, so its error never reaches an order. If you want it fixed too, I’ll put it into a commit of its own, which can be taken back separately.',
      '#### How to check\n\nRun `npm test`, then place an order: two packs of longjing and a voucher over 10. The total should read **226.00**. It used to say 225.98 and turn into 226.00 at the till, which looked like an overcharge.',
    ],
  },
};

/**
 * Used in two ways: tool calls or their results name these paths, and fill puts one of them in
 * place of {file}. In the long session they are only text, since the calls are given made-up
 * results, so a name needs no real file behind it; src/stock.js, for one, is in none of the tea
 * shop's commits. The list must not be empty, as picking from it would give undefined.
 */
export const files = [
  'src/orders.js',
  'src/products.js',
  'src/server.js',
  'src/stock.js',
  'src/vouchers.js',
  'src/export/csv.js',
  'test/orders.test.js',
];
