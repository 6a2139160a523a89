import { createContext, useContext, type ComponentProps, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { InfoTip, Input, NO_AUTOFILL_PROPS } from '#kit/ui/index.ts';
import { mcpFormTexts as texts } from './mcpFormTexts.ts';

export interface FormPartProps {
  title: string;
  info?: string;
  children: ReactNode;
}

/** One or more inputs below a title. Each input says by itself what it is. */
export function FormPart({ title, info, children }: FormPartProps) {
  const t = useT();
  return (
    <div className="qd-fld">
      <span className="qd-fld__label mf-title">
        {title}
        {info && <InfoTip label={t(texts.about, { title })}>{info}</InfoTip>}
      </span>
      {children}
    </div>
  );
}

/** Takes what is typed as it is. */
export function PlainInput(props: ComponentProps<typeof Input>) {
  return <Input {...NO_AUTOFILL_PROPS} {...props} />;
}

/** The id of the `datalist` that holds the names of the workspace's variables. */
export const VariableNamesId = createContext<string | undefined>(undefined);

/** Takes the name of a variable, or a reference to one. */
export function VariableInput(props: ComponentProps<typeof Input>) {
  return <PlainInput mono list={useContext(VariableNamesId)} {...props} />;
}
