import { useCallback } from 'react';
import { useNavigate } from 'react-router';
import { projectTreePath } from '#app/pageLinks.ts';

/** Goes to the page of a file or folder of the project. */
export function useOpenFile(projectId: string): (path: string) => void {
  const navigate = useNavigate();
  return useCallback(
    (path) => void navigate(projectTreePath(projectId, path)),
    [navigate, projectId],
  );
}
