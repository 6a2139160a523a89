import { fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, it, vi } from 'vitest';
import { useFileDrop } from './useFileDrop.ts';

const onFiles = vi.fn();

function Target({ disabled }: { disabled?: boolean }) {
  const target = useRef<HTMLDivElement>(null);
  const { over } = useFileDrop(target, { onFiles, disabled });
  return (
    <div ref={target} data-testid="target">
      <p>{over ? 'over' : 'away'}</p>
    </div>
  );
}

/** Sends a drag event; tells whether the page took it, and what the pointer says. */
function drag(type: string, node: Element, withFiles = true) {
  const dataTransfer = new DataTransfer();
  if (withFiles) dataTransfer.items.add(new File(['a'], 'a.txt'));
  else dataTransfer.setData('text/plain', 'a');
  const event = new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer });
  // The browser keeps the effect only for drags of its own.
  Object.defineProperty(dataTransfer, 'dropEffect', { value: 'unset', writable: true });
  const isTaken = !fireEvent(node, event);
  return [isTaken, dataTransfer.dropEffect];
}

it('takes files that are dropped on it, and keeps the page from opening others', () => {
  const { rerender } = render(<Target />);
  const target = screen.getByTestId('target');
  const child = screen.getByText('away');

  drag('dragenter', target);
  drag('dragenter', child);
  drag('dragleave', target);
  expect(child.textContent).toBe('over');
  expect(drag('dragover', child)).toEqual([true, 'copy']);
  expect(drag('dragover', document.body)).toEqual([true, 'none']);
  drag('dragleave', child);
  expect(child.textContent).toBe('away');

  drag('dragenter', target);
  drag('drop', child);
  expect(child.textContent).toBe('away');
  expect(onFiles.mock.lastCall?.[0]).toMatchObject([{ name: 'a.txt' }]);
  expect(drag('drop', document.body)).toEqual([true, 'unset']);
  expect(drag('drop', target, false)).toEqual([false, 'unset']);
  expect(onFiles).toHaveBeenCalledOnce();

  rerender(<Target disabled />);
  expect(drag('drop', target)).toEqual([false, 'unset']);
  expect(target.dataset.fileDrop).toBeUndefined();
});
