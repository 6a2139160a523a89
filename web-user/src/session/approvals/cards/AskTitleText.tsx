import type { AskTitle } from '../askModel.ts';

/** The title of a question, in which the name of a tool stands out. */
export function AskTitleText({ title }: { title: AskTitle }) {
  if (typeof title === 'string') return title;
  return (
    <>
      {title.before}
      <code>{title.tool}</code>
      {title.after}
    </>
  );
}
