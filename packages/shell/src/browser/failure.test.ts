import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { BrowserStartError } from './engine/findBrowser.ts';
import { explainFailure } from './failure.ts';
import { textsIn } from './texts.ts';

it.each([
  { language: 'en', error: new BrowserStartError('noBrowser'), text: /^No browser found\./ },
  { language: 'zh-CN', error: new BrowserStartError('noBrowser'), text: /^找不到浏览器。/ },
  {
    language: 'zh-CN',
    error: new BrowserStartError('browserFails', { program: '/opt/$&/chrome' }),
    text: /^\/opt\/\$&\/chrome 无法启动。/,
  },
  { language: 'zh-CN', error: new Error('{name}'), text: /^Test 无法运行：{name}$/ },
])('says in $language why the app can’t run: $text', ({ language, error, text }) => {
  const userData = mkdtempSync(path.join(tmpdir(), 'qd-failure-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  const app = { name: 'Test', userData, texts: textsIn(language) };
  expect(explainFailure(error, app).text).toMatch(text);
});
