import type { HostSettingsPane } from '@qd/core/platform/platform.ts';
import { useEffect, useRef } from 'react';

/** A block that the host draws into. What it does wrong there doesn't reach the page. */
export function HostDrawing({ drawing }: { drawing: Pick<HostSettingsPane, 'render'> }) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!element.current) return undefined;
    const remove = guarded('宿主设置面板渲染失败', () => drawing.render(element.current!));
    return () => guarded('宿主设置面板卸载失败', () => remove?.());
  }, [drawing]);
  return <div ref={element} />;
}

function guarded<Result>(message: string, run: () => Result): Result | undefined {
  try {
    return run();
  } catch (error) {
    console.warn(message, error);
    return undefined;
  }
}
