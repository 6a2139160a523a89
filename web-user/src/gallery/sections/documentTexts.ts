/** A README as projects have them. */
export const README = {
  zh: `# harbor-web

[![构建状态](https://ci.example.com/harbor.svg)](https://ci.example.com/harbor) ![许可证](license.svg)

港口调度的网页界面。先看[安装](#安装)，再看[配置](#配置)。

## 安装

1. 安装依赖：\`npm ci\`
2. 运行 \`npm run dev\`，然后打开http://localhost:5173/berths，用**演示账号**登录。
3. 接口在 \`localhost:8080\`，项目预览在 /p/harbor/preview?port=3000&path=/map 。

- [x] Node 24
- [ ] 地图服务的密钥

## 配置

| 变量 | 含义 | 默认值 |
| --- | --- | ---: |
| \`HARBOR_PORT\` | 接口端口 | 8080 |
| \`HARBOR_TILES\` | 地图瓦片的地址，详见 https://tiles.example.com/文档/开始 | 无 |

### 示例

\`\`\`yaml
# 只在开发时使用
harbor:
  port: 8080
  tiles: "https://tiles.example.com/{z}/{x}/{y}"
\`\`\`

> 生产环境的密钥由平台注入[^1]，不要写进文件。

<details>这段 HTML 不会显示。</details>

[^1]: 见“密钥与环境变量”。
`,
  en: `# harbor-web

[![Build status](https://ci.example.com/harbor.svg)](https://ci.example.com/harbor) ![License](license.svg)

The web interface for berth planning. Start with [Installation](#installation), then see [What’s configurable?](#whats-configurable).

## Installation

1. Install the dependencies: \`npm ci\`
2. Run \`npm run dev\`, open http://localhost:5173/berths and sign in with the **demo account**.
3. The API listens on \`localhost:8080\`, and the project has a preview at /p/harbor/preview?port=3000&path=/map.

- [x] Node 24
- [ ] A key for the map service

## What’s configurable?

| Variable | Meaning | Default |
| --- | --- | ---: |
| \`HARBOR_PORT\` | Port of the API | 8080 |
| \`HARBOR_TILES\` | Address of the map tiles, see https://tiles.example.com/docs | none |

### Example

\`\`\`yaml
# For development only
harbor:
  port: 8080
  tiles: "https://tiles.example.com/{z}/{x}/{y}"
\`\`\`

> In production the platform provides the keys[^1]. Keep them out of files.

<details>This HTML doesn’t show.</details>

[^1]: See “Secrets and environment variables”.
`,
};

/**
 * A TypeScript file held as text, one for both languages; none of it runs here. Its inner
 * backticks and placeholders are escaped so that they stay in the text as written. Without the
 * backslash, the placeholder with ship.lengthM would be filled in while this module loads, where
 * no ship exists. The sample reads sensibly, too: a ship of 100 m needs a berth of at least 110 m,
 * the shortest such berth wins, and if none fits there is a warning and null. Changing it changes
 * only what is displayed.
 */
export const SOURCE = `import { readFile } from 'node:fs/promises';

/** How long a berth stays free, in minutes. */
const DEFAULT_GAP = 45;

export interface Berth {
  name: string;
  lengthM: number;
}

/** Finds the first berth that is long enough. */
export async function findBerth(path: string, ship: { lengthM: number }): Promise<Berth | null> {
  const berths = JSON.parse(await readFile(path, 'utf8')) as Berth[];
  const fits = berths.filter(({ lengthM }) => lengthM >= ship.lengthM + 10);
  if (fits.length === 0) {
    console.warn(\`No berth for \${ship.lengthM} m, try again in \${DEFAULT_GAP} min\`);
    return null;
  }
  return fits.toSorted((a, b) => a.lengthM - b.lengthM)[0] ?? null;
}
`;
