/**
 * Holds sample Markdown in Chinese and English, as plain strings with no logic. Each language has
 * the same three texts: an answer with prose, code and a table, a tour of Markdown elements, and
 * one that mixes in HTML. The fenced block here goes into both answers, so it has to be declared
 * before them: the templates are filled in when the module loads. Its backticks are escaped
 * because it stands in a template literal itself. Nothing checks that the two languages keep the
 * same keys, so a text added to one needs its twin in the other.
 */
const code = `\`\`\`ts
// Reads the clock once for each round
for (let attempt = 0; ; attempt++) {
  const answer = await tryPut(part);
  if (answer.ok) return answer;
  if (!isTransient(answer)) throw new UploadError(answer);
  await clock.sleep(backoff(attempt, { base: 400, cap: 8_000 }));
}
\`\`\``;

/** Texts as agents write them. */
export const ANSWERS = {
  zh: {
    answer: `重试已经加好：**网络错误和 5xx** 会按退避时间自动重发，其他错误仍然立即返回。核心改动在 \`src/net/upload-client.ts\`：

${code}

## 受影响的调用方

| 调用方 | 之前 | 现在 | 最长等待 |
| --- | --- | --- | ---: |
| 头像上传 | 断线即失败，需要手动重传 | 自动重试 3 次 | 2.8 秒 |
| 附件上传 | 整个文件从头再传 | 只重传未完成的分片 | 30 秒 |

附件上传的等待时间变长了，建议在进度条旁显示“正在重新连接”。另外，[分片接口的文档](https://example.com/parts)写明服务端会保留分片 24 小时。`,
    elements: `# 发布清单

先看*改动*，再看~~旧的~~**新的**数字[^1]。

1. 更新版本号
2. 运行 \`npm test\`
   - 先跑单元测试
   - 再跑端到端测试
3. 合并 https://github.com/harbor/web/pull/128，再通知 https://github.com/tide/api/issues/7

- [x] 写更新说明
- [ ] 发布

> 周五不发布。
>
> 除非是修复。

### 参考

https://www.example.com/guide/%E5%8F%91%E5%B8%83/how-we-release-on-mondays.html 和 [发布讨论](https://www.reddit.com/r/webdev/comments/1/how_do_you_release/)，还有 [视频](https://www.youtube.com/watch?v=1)。

#### 没有语言的代码

    git push --follow-tags

![响应时间](chart.png)

---

[^1]: 每晚更新一次。`,
    html: `<details open>
<summary>为什么是 <b>3 次</b>？</summary>

多数断线在 *10 秒*内恢复。

| 次数 | 恢复 |
| --- | --- |
| 1 | 71 % |
| 3 | 96 % |

\`\`\`sh
npm run measure
\`\`\`

</details>

按 <kbd>Ctrl</kbd> + <kbd>C</kbd> 停止，x<sup>2</sup> 见 <math><mfrac><mi>a</mi><mi>b</mi></mfrac></math>，\`List<String>\` 和 List<String> 都不是标签。`,
  },
  en: {
    answer: `Retries are in: **network errors and 5xx** are sent again after a pause that grows, all other errors still come back at once. The heart of it is in \`src/net/upload-client.ts\`:

${code}

## Who is affected

| Caller | Before | Now | Longest wait |
| --- | --- | --- | ---: |
| Avatar upload | failed when the line broke | tries again, 3 times | 2.8 s |
| Attachment upload | started over with the whole file | sends only the missing parts | 30 s |

Attachments may now take longer, so I’d show “Reconnecting” beside the progress bar. The [documentation of the parts](https://example.com/parts) says that the service keeps them for 24 hours.`,
    elements: `# Release list

Look at the *changes* first, then at the ~~old~~ **new** figures[^1].

1. Raise the version
2. Run \`npm test\`
   - the unit tests first
   - then the ones from end to end
3. Merge https://github.com/harbor/web/pull/128, and tell https://github.com/tide/api/issues/7

- [x] Write the notes
- [ ] Release

> No releases on Fridays.
>
> Unless something is broken.

### See also

https://www.example.com/guide/releases/how-we-release-on-mondays.html and the [discussion](https://www.reddit.com/r/webdev/comments/1/how_do_you_release/), or a [film](https://www.youtube.com/watch?v=1).

#### Code without a language

    git push --follow-tags

![Response times](chart.png)

---

[^1]: Updated every night.`,
    html: `<details open>
<summary>Why <b>3 times</b>?</summary>

Most lines are back within *10 seconds*.

| Times | Back |
| --- | --- |
| 1 | 71 % |
| 3 | 96 % |

\`\`\`sh
npm run measure
\`\`\`

</details>

Press <kbd>Ctrl</kbd> + <kbd>C</kbd> to stop; x<sup>2</sup> is in <math><mfrac><mi>a</mi><mi>b</mi></mfrac></math>, and neither \`List<String>\` nor List<String> is a tag.`,
  },
};
