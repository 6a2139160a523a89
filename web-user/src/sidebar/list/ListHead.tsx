import type { ReactNode } from 'react';
import { useStore } from '#app/useStore.ts';
import { Chevron, classNames } from '#kit/ui/index.ts';
import { isUnfolded } from './foldStore.ts';
import { useList } from './listContext.ts';
import type { ListPart } from './sections.ts';

export interface ListHeadProps {
  title: string;
  /** Says more about what stands below. */
  tip?: string;
  foldKey: string;
  part?: ListPart;
  /** Stands for what is out of view while it is folded. */
  mark: ReactNode;
  /** Buttons at the end. */
  children?: ReactNode;
}

/** A line above groups or chats, which folds them. */
export function ListHead({ title, tip, foldKey, part, mark, children }: ListHeadProps) {
  const { fold } = useList();
  const isOpen = useStore(fold, isUnfolded(foldKey));
  return (
    <div className={classNames('sb-hd', part && 'sb-part', isOpen && 'open')} data-part={part}>
      <button
        type="button"
        className="sb-hd-tg"
        aria-expanded={isOpen}
        data-tip={tip}
        onClick={() => fold.toggle(foldKey)}
      >
        <span className="cut">{title}</span>
        <Chevron dir="right" size={12} open={isOpen} />
      </button>
      {!isOpen && mark}
      {children}
    </div>
  );
}
