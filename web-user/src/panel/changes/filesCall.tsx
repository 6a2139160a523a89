import type { ApiClient } from '@qd/core/api/client.ts';
import { createContext, use, type ReactNode } from 'react';

type Call = ApiClient['call'];

const FilesCallContext = createContext<Call | undefined>(undefined);

export interface FilesProviderProps {
  call: Call;
  children: ReactNode;
}

/** Lends the views of files and changes the way to ask the service. */
export function FilesProvider({ call, children }: FilesProviderProps) {
  return <FilesCallContext value={call}>{children}</FilesCallContext>;
}

export function useFilesCall(): Call {
  const call = use(FilesCallContext);
  if (!call) throw new Error('useFilesCall 必须在 <FilesProvider> 里使用');
  return call;
}
