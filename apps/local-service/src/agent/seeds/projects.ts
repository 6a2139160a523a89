/*
 * Defines eleven sample projects as histories of small files held in strings, plus the record of
 * one upload. Commits run from oldest to newest, and each names only the files that it adds or
 * replaces, so later ones build on what is there. Ids tie the data to other seeds: replicas and
 * local_device_id follow the sample machines, and the trail notes and SAMPLE_UPLOAD name each
 * other. The commit lists are built while the module loads, by helpers declared at the end and by
 * drawChart.
 */
import type { Project, ProjectReplica, ProjectSource } from '@qd/contracts/project.ts';
import type { ProjectUpload } from '../../operations/projectUploads.ts';
import { drawChart } from '../charts.ts';
import { SAMPLE_DEVICE } from './machines.ts';
import { LONG_SETUP_ERROR } from './environments.ts';
import type { SampleCommit } from './repository.ts';

export interface SampleProject {
  id: string;
  name: string;
  /**
   * For the uploaded project this is the same as path in its source and dest_dir in SAMPLE_UPLOAD.
   */
  dir: string;
  sources: ProjectSource[];
  /** Where it differs from a cloud project that is ready. */
  fields?: Partial<Project>;
  /** Its copies on the user's machines. */
  replicas?: ProjectReplica[];
  /**
   * Order matters: the status page writes status.js in its first commit and replaces it in the
   * third with the version that reloads itself.
   */
  commits: SampleCommit[];
}

/**
 * formatPrice divides only for display: 12800 becomes ¥128.00. In this and the other program texts
 * a bare backtick would end the template and ${ would insert a value, so the programs join strings
 * with + instead.
 */
const PRICES = `// 价格以分为单位，避免小数误差。
export const products = new Map([
  ['longjing', { name: '龙井', price: 12800 }],
  ['puer', { name: '普洱', price: 9600 }],
  ['jasmine', { name: '茉莉花茶', price: 5800 }],
]);

export function formatPrice(cents) {
  return '¥' + (cents / 100).toFixed(2);
}
`;

/**
 * Answers / with an HTML list, /products with JSON and other paths with 404. JSON.stringify would
 * turn the Map into {}, so Object.fromEntries makes a plain object of it first.
 */
const SERVER = `import { createServer } from 'node:http';
import { formatPrice, products } from './products.js';

const server = createServer((request, response) => {
  if (request.url === '/') {
    const items = Array.from(
      products.values(),
      ({ name, price }) => '<li>' + name + ' ' + formatPrice(price) + '</li>',
    );
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.end('<title>茶铺网店</title><h1>茶铺网店</h1><ul>' + items.join('') + '</ul>');
    return;
  }
  if (request.url !== '/products') {
    response.writeHead(404).end();
    return;
  }
  response.setHeader('content-type', 'application/json');
  response.end(JSON.stringify(Object.fromEntries(products)));
});

server.listen(process.env.PORT ?? 3000);
`;

/**
 * The discount is taken once from the sum, from exactly 20000 on: one longjing and one puer make
 * 22400 and cost 20400, while three jasmine stay at 17400. An empty order costs 0, and an unknown
 * id throws, so no partial total gets out.
 */
const ORDERS = `import { products } from './products.js';

/** 订单总价：满 200 元减 20 元。未知商品不能下单。 */
export function orderTotal(items) {
  let total = 0;
  for (const { id, count } of items) {
    const product = products.get(id);
    if (!product) throw new Error('没有这种商品：' + id);
    total += product.price * count;
  }
  return total >= 20000 ? total - 2000 : total;
}
`;

/**
 * The amounts follow from PRICES and have to change with it: two jasmine are 2 × 5800 = 11600,
 * below the limit, and two longjing are 25600 − 2000 = 23600. The last test needs coffee to stay
 * out of the map.
 */
const ORDERS_TEST = `import assert from 'node:assert/strict';
import { test } from 'node:test';
import { orderTotal } from '../src/orders.js';

test('满 200 元减 20 元', () => {
  assert.equal(orderTotal([{ id: 'jasmine', count: 2 }]), 11600);
  assert.equal(orderTotal([{ id: 'longjing', count: 2 }]), 23600);
});

test('未知商品不能下单', () => {
  assert.throws(() => orderTotal([{ id: 'coffee', count: 1 }]));
});
`;

/**
 * The doubled backslash leaves \n in the written file; a single one would break the quoted string
 * over two lines. trim drops the file's last newline, which would otherwise add a nameless trail
 * with NaN as its distance. Harz loop takes 18.4 / 4 + 620 / 400 = 6.15 hours.
 */
const TRAILS = `/** Reads lines such as "Harz loop,18.4,620": name, kilometres, metres of ascent. */
export function parseTrails(text) {
  return text
    .trim()
    .split('\\n')
    .map((line) => {
      const [name, distance, ascent] = line.split(',');
      return { name, distance: Number(distance), ascent: Number(ascent) };
    });
}

/** Hours on foot: 4 km an hour, and one more hour for every 400 m of ascent. */
export function walkingTime({ distance, ascent }) {
  return distance / 4 + ascent / 400;
}
`;

/**
 * Hours are compared before rounding: with 6 as the argument only Lake round is listed, at 3.025
 * hours and printed as 3.0 h, while the default of 8 lets all three sample trails through.
 * trails.csv is looked up in the working directory, so the program has to start from the project's
 * folder.
 */
const TRAILS_CLI = `import { readFileSync } from 'node:fs';
import { parseTrails, walkingTime } from './trails.js';

const maxHours = Number(process.argv[2] ?? 8);
for (const trail of parseTrails(readFileSync('trails.csv', 'utf8'))) {
  const hours = walkingTime(trail);
  if (hours <= maxHours) console.log(trail.name + ': ' + hours.toFixed(1) + ' h');
}
`;

/**
 * The list is empty here. status.js fills it and finds it by the id services, and takes the first
 * input as the search field, so changes here have to keep matching the script.
 */
const PAGE = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>Service status</title>
    <link rel="stylesheet" href="style.css" />
  </head>
  <body>
    <h1>Service status</h1>
    <input type="search" placeholder="Find a service" aria-label="Find a service" />
    <ul id="services"></ul>
    <script type="module" src="status.js"></script>
  </body>
</html>
`;

const PAGE_STYLE = `body {
  max-width: 40rem;
  margin: 3rem auto;
  font: 1rem/1.5 system-ui;
}

input {
  font: inherit;
  padding: 0.4rem 0.6rem;
}

li[data-state='down'] {
  color: #b3261e;
}
`;

/**
 * The search hides items rather than removing them. It ignores case and covers the whole text, so
 * “down” finds “Search is down”, and an empty field shows everything, as each text includes the
 * empty string. PAGE_STYLE colours items by the data-state set here.
 */
const PAGE_SCRIPT = `const services = [
  { name: 'Shop', state: 'up' },
  { name: 'Payments', state: 'up' },
  { name: 'Search', state: 'down' },
];

const list = document.querySelector('#services');
for (const { name, state } of services) {
  const item = document.createElement('li');
  item.dataset.state = state;
  item.textContent = name + ' is ' + state;
  list.append(item);
}

document.querySelector('input').addEventListener('input', ({ target }) => {
  const wanted = target.value.toLowerCase();
  for (const item of list.children) item.hidden = !item.textContent.toLowerCase().includes(wanted);
});
`;

/**
 * Serves the page's folder and tells open pages about changes. A request to /changes stays open
 * and is kept in openPages until it closes; flushHeaders sends the headers at once, so that the
 * browser is connected before there is any data. For files, the status waits for the stream's open
 * or error event, because a missing file could not become a 404 once 200 had gone out. The watcher
 * skips names without a listed extension. The blank line after data ends an event.
 */
const PAGE_SERVER = `import { createReadStream, watch } from 'node:fs';
import { createServer } from 'node:http';
import path from 'node:path';

const types = { '.html': 'text/html', '.css': 'text/css', '.js': 'text/javascript' };
const openPages = new Set();
let changedAt = 0;

const server = createServer((request, response) => {
  const { pathname, searchParams } = new URL(request.url, 'http://localhost');
  if (pathname === '/changes') {
    response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders();
    // Something may have changed while the page was loading.
    if (changedAt > Number(searchParams.get('since'))) response.write('data: missed\\n\\n');
    openPages.add(response);
    response.on('close', () => openPages.delete(response));
    return;
  }
  const file = pathname === '/' ? '/index.html' : pathname;
  const type = types[path.extname(file)];
  if (!type) return response.writeHead(404).end();
  createReadStream(path.join(import.meta.dirname, file))
    .on('open', () => response.writeHead(200, { 'content-type': type + '; charset=utf-8' }))
    .on('error', () => response.writeHead(404).end())
    .pipe(response);
});

watch(import.meta.dirname, (event, name) => {
  if (!types[path.extname(name ?? '')]) return;
  changedAt = Date.now();
  for (const page of openPages) page.write('data: ' + name + '\\n\\n');
});

server.listen(process.env.PORT ?? 3000);
`;

/**
 * Tells the server when the page began to load, so that a change made before the connection stood
 * isn't lost: with a start at 1000, a save at 1200 and a connection at 1500, 1200 > 1000 and an
 * event comes at once. After the reload the start is later than the change, so the page doesn't
 * keep reloading.
 */
const LIVE_PAGE_SCRIPT = `${PAGE_SCRIPT}
const changes = new EventSource('/changes?since=' + performance.timeOrigin);
changes.onmessage = () => location.reload();
`;

/**
 * Takes a file with one address per line and waits for each request before the next. The mark is
 * an HMAC of the address, so whoever holds the secret can recompute it from the link without a
 * stored list. createHmac throws without a key, so a run without UNSUBSCRIBE_SECRET, the variable
 * that .env.example leaves out, stops before the first request.
 */
const NEWSLETTER = `import { createHmac } from 'node:crypto';
import { readFileSync } from 'node:fs';

/** A link that only its reader can follow. */
function leaveLink(address) {
  const mark = createHmac('sha256', process.env.UNSUBSCRIBE_SECRET).update(address).digest('hex');
  return 'https://example.com/leave/' + encodeURIComponent(address) + '/' + mark;
}

for (const address of readFileSync(process.argv[2], 'utf8').trim().split('\\n')) {
  await fetch('https://mail.example.com/send', {
    method: 'POST',
    headers: { authorization: 'Bearer ' + process.env.MAIL_API_KEY },
    body: JSON.stringify({ from: process.env.SENDER_NAME, to: address, leave: leaveLink(address) }),
  });
}
`;

/** Small programs that run: a shop's server, a command line tool and a web page. */
export const SAMPLE_PROJECTS: SampleProject[] = [
  {
    id: 'p_tea_shop',
    name: '茶铺网店',
    dir: 'tea-shop',
    sources: [{ source_id: 'src_tea_shop', kind: 'github', repo_full_name: 'lin-mei/tea-shop' }],
    replicas: [
      { machine_id: 'm_laptop', state: 'ready' },
      { machine_id: 'm_mac_studio', state: 'ready' },
      { machine_id: 'm_mac_home', state: 'removed' },
    ],
    commits: [
      {
        message: '搭好服务器和商品列表',
        files: {
          'README.md':
            '# 茶铺网店\n\n一家小茶铺的网店后端。\n\n- 启动：`npm start`\n- 测试：`npm test`\n',
          'package.json': packageJson('tea-shop', 'node src/server.js'),
          'src/products.js': PRICES,
          'src/server.js': SERVER,
        },
      },
      { message: '计算订单总价', files: { 'src/orders.js': ORDERS } },
      { message: '补上总价的测试', files: { 'test/orders.test.js': ORDERS_TEST } },
      {
        message: '画出每月订单',
        files: { 'docs/orders.png': drawChart([31, 38, 35, 52, 61, 58, 74, 90]) },
      },
    ],
  },
  {
    id: 'p_trail_notes',
    name: 'Trail notes',
    dir: 'trail-notes',
    sources: [
      {
        ...{ source_id: 'src_trail_notes', kind: 'upload', path: 'trail-notes' },
        upload_id: 'upl_trail_notes',
      },
    ],
    commits: [
      {
        message: 'Read trails from a file',
        files: {
          'README.md':
            '# Trail notes\n\nLists the trails that fit into a day: `npm start -- 6` for at most six hours.\n',
          'package.json': packageJson('trail-notes', 'node src/cli.js'),
          'src/trails.js': TRAILS,
          'trails.csv': 'Harz loop,18.4,620\nLake round,11.2,90\nSummit path,14.0,1150\n',
        },
      },
      { message: 'List the trails for a day', files: { 'src/cli.js': TRAILS_CLI } },
    ],
  },
  {
    id: 'p_status_page',
    name: 'Status page',
    dir: 'status-page',
    sources: [],
    commits: [
      { message: 'Show the services', files: { 'index.html': PAGE, 'status.js': PAGE_SCRIPT } },
      { message: 'Mark what is down', files: { 'style.css': PAGE_STYLE } },
      {
        message: 'Serve the page, and reload it after changes',
        files: {
          'package.json': packageJson('status-page', 'node server.js'),
          'server.js': PAGE_SERVER,
          'status.js': LIVE_PAGE_SCRIPT,
        },
      },
    ],
  },
  {
    id: 'p_field_notes',
    name: '田野笔记',
    dir: 'field-notes',
    sources: [],
    fields: {
      run_location: 'local',
      local_origin: 'folder',
      local_device_id: SAMPLE_DEVICE,
      local_display_name: 'field-notes',
    },
    commits: notes('三月：湖边新到了两对鸊鷉。', '四月：芦苇已经没过膝盖。'),
  },
  {
    // From a time when projects didn't say on which device they are.
    id: 'p_recipes',
    name: 'Recipes',
    dir: 'recipes',
    sources: [],
    fields: { run_location: 'local', local_display_name: 'recipes' },
    commits: notes('Plum cake: 500 g plums, 250 g flour.', 'Less sugar is enough.'),
  },
  {
    id: 'p_price_list',
    name: 'Price list',
    dir: 'price-list',
    sources: [
      { source_id: 'src_price_list', kind: 'github', repo_full_name: 'lin-mei/price-list' },
    ],
    fields: { state: 'initializing', env_status: 'running' },
    commits: notes('Longjing 128, Pu’er 96.', 'Jasmine 58.'),
  },
  {
    id: 'p_tax_letters',
    name: '税务信件',
    dir: 'tax-letters',
    sources: [],
    fields: {
      run_location: 'local',
      local_origin: 'folder',
      local_device_id: 'dev_mac_home',
      local_display_name: 'tax-letters',
    },
    commits: notes('一月：申报已寄出。', '二月：补交了一份收据。'),
  },
  {
    id: 'p_old_shop',
    name: 'Old shop',
    dir: 'old-shop',
    sources: [{ source_id: 'src_old_shop', kind: 'github', repo_full_name: 'lin-mei/old-shop' }],
    fields: { state: 'failed', env_status: 'failed', env_error: LONG_SETUP_ERROR },
    commits: notes('The shop before the move.', 'Kept for its texts.'),
  },
  {
    // Declares one of the secrets that its code reads, and forgets the other.
    id: 'p_newsletter',
    name: 'Newsletter',
    dir: 'newsletter',
    sources: [
      { source_id: 'src_newsletter', kind: 'github', repo_full_name: 'lin-mei/newsletter' },
    ],
    fields: { env_status: 'pending' },
    commits: [
      {
        message: 'Send the newsletter',
        files: {
          'package.json': packageJson('newsletter', 'node send.js'),
          '.env.example': 'MAIL_API_KEY=\nSENDER_NAME=Leaf & Kettle\n',
          'send.js': NEWSLETTER,
        },
      },
      {
        message: 'Describe it',
        files: { 'README.md': '# Newsletter\n\n`npm start -- list.csv`\n' },
      },
    ],
  },
  {
    id: 'p_tasting_cards',
    name: '品茶卡片',
    dir: 'tasting-cards',
    sources: [{ source_id: 'src_cards', kind: 'github', repo_full_name: 'lin-mei/tasting-cards' }],
    fields: { env_status: 'ready' },
    commits: notes('龙井：豆香，回甘。', '普洱：木香，醇厚。'),
  },
  {
    id: 'p_stock_count',
    name: 'Stock count',
    dir: 'stock-count',
    sources: [{ source_id: 'src_stock', kind: 'github', repo_full_name: 'lin-mei/stock-count' }],
    fields: { env_status: 'published', env_publish_pending: true },
    commits: notes('Longjing: 42 tins.', 'Pu’er: 17 cakes.'),
  },
];

/** How the folder of the trail notes came in. */
export const SAMPLE_UPLOAD: ProjectUpload = {
  ...{ upload_id: 'upl_trail_notes', project_id: 'p_trail_notes', status: 'imported' },
  ...{ dest_dir: 'trail-notes', archive_bytes: 2_048, chunk_count: 1, began_at: 0, pieces: {} },
  report: {
    included_files: 4,
    excluded: [
      { rule: 'node_modules', path: 'node_modules' },
      { rule: 'node_modules', path: 'tools/node_modules' },
      { rule: 'private_key', path: 'deploy.pem' },
    ],
  },
};

/**
 * Makes one commit per line, and each writes notes.md again with all lines so far: for A and B,
 * the first commit holds A and the second A and B. Being a declaration, it can be called by
 * SAMPLE_PROJECTS above while the module loads.
 */
function notes(...lines: string[]): SampleCommit[] {
  return lines.map((text, index) => ({
    message: text,
    files: { 'notes.md': `${lines.slice(0, index + 1).join('\n')}\n` },
  }));
}

/**
 * The type has to be module because the programs use import in .js files. node --test finds files
 * such as test/orders.test.js by itself, so the script needs no path.
 */
function packageJson(name: string, start: string): string {
  const scripts = { start, test: 'node --test' };
  return `${JSON.stringify({ name, private: true, type: 'module', scripts }, undefined, 2)}\n`;
}
