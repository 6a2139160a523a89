import { openPage } from './openPage.ts';
const a = await openPage('projects');
const b = await openPage('sidebarView');
const pa: number[] = [],
  po: number[] = [],
  sb: number[] = [];
for (let i = 0; i < 12; i++) {
  po.push(await a.page.evaluate(() => (window as any).projectsBench.open()));
  pa.push(await a.page.evaluate(() => (window as any).projectsBench.search()));
  await b.page.evaluate(() => (window as any).sidebarBench.open());
  sb.push(await b.page.evaluate(() => (window as any).sidebarBench.search()));
}
const f = (x: number[]) =>
  x
    .map(Math.round)
    .sort((p, q) => p - q)
    .join(' ');
console.log('open', f(po));
console.log('search', f(pa));
console.log('sidebar search', f(sb));
await a.close();
await b.close();
