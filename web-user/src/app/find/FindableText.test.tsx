import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { SourceLines } from '#kit/code-view/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { FindableText, findInLines } from './FindableText.tsx';

beforeEach(() => {
  initI18n({ initial: 'en' });
});

const code = Array.from({ length: 3000 }, (_, line) => `const tea${line} = 1;`).join('\n');

it('finds in the file that has the focus, also in lines that aren’t in the page', async () => {
  render(
    <div style={{ height: 300, display: 'flex' }}>
      <SourceLines label="tea.js" text={code} lang="javascript" over={findInLines} />
      <FindableText label="README.md" className="doc">
        <p>
          Green <b>tea</b>
        </p>
      </FindableText>
    </div>,
  );
  const find = async (file: string, query: string) => {
    const region = screen.getByRole('region', { name: file });
    fireEvent.keyDown(region, { key: 'f', code: 'KeyF', ctrlKey: true });
    const input = await screen.findByRole('textbox', { name: 'Find in file' });
    expect(region.contains(input)).toBe(true);
    fireEvent.change(input, { target: { value: query } });
    const painted = () => [...(CSS.highlights.get('qd-find-current') ?? [])].map(String);
    await waitFor(() => expect(painted()).toEqual([query]));
    fireEvent.keyDown(input, { key: 'Escape' });
  };
  await find('README.md', 'tea');
  await find('tea.js', 'const tea2345');
  fireEvent.keyDown(document.body, { key: 'f', code: 'KeyF', ctrlKey: true });
  expect(screen.queryByRole('search')).toBeNull();
});
