import type { ProjectTemplate } from '@qd/contracts/project.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { IconName } from '#kit/ui/index.ts';
import { cloudTexts as texts } from './texts.ts';

/** What a new project can begin with. */
export interface TemplateChoice {
  id: string;
  name: string;
  sub: string;
}

/** Begins with nothing, and needs no template of the service. */
export const EMPTY = 'empty';

const ICONS: Readonly<Record<string, IconName>> = {
  node_ts: 'code',
  nextjs: 'globe',
  python: 'terminal',
};

export function templateIcon(id: string): IconName {
  return lookUp(ICONS, id) ?? 'file';
}

/** What is shown until the service has said what there is. */
export function fallbackTemplates(t: Translate): TemplateChoice[] {
  return [
    emptyTemplate(t),
    { id: 'node_ts', name: 'Node · TypeScript', sub: t(texts.tplNodeSub) },
    { id: 'nextjs', name: 'Next.js', sub: t(texts.tplNextSub) },
    { id: 'python', name: 'Python', sub: t(texts.tplPythonSub) },
  ];
}

/** The service's templates. An empty project is always among them. */
export function templateChoices(
  templates: readonly ProjectTemplate[],
  t: Translate,
): TemplateChoice[] {
  const choices = templates.map(({ template, name, description, runtime }) => ({
    id: template,
    name,
    sub: description || runtime || '',
  }));
  return choices.some(({ id }) => id === EMPTY) ? choices : [emptyTemplate(t), ...choices];
}

/** What most projects begin with, if the service has it. */
export function usualTemplate(templates: readonly ProjectTemplate[]): string {
  const usual = templates.find(
    ({ template, name }) =>
      template === 'node_ts' || /^node\s*[·・.-]\s*typescript$/i.test(name.trim()),
  );
  return usual?.template ?? EMPTY;
}

function emptyTemplate(t: Translate): TemplateChoice {
  return { id: EMPTY, name: t(texts.tplEmpty), sub: t(texts.tplEmptySub) };
}
