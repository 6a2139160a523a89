import { AnyText } from '#kit/ui/index.ts';
import type { AskTitle } from '../askModel.ts';

/** The title of a question, in which the name of a tool stands out. */
export function AskTitleText({ title }: { title: AskTitle }) {
  if (typeof title === 'string') return <AnyText>{title}</AnyText>;
  return (
    <>
      {title.before}
      <code>
        <AnyText>{title.tool}</AnyText>
      </code>
      {title.after}
    </>
  );
}
