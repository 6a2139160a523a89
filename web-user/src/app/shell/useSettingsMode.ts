import { useCallback, useEffect, useRef } from 'react';
import { useLocation, useNavigate, useNavigationType } from 'react-router';
import { useCaps } from '../platformHooks.ts';
import { useWideLayout } from '#kit/ui/index.ts';
import { followTrail, isSettingsPath, settingsExit, type SettingsTrail } from './settingsTrail.ts';

/** In a wide browser window the settings take the place of the whole interface, with one way out. */
export function useSettingsMode(): { settingsWeb: boolean; exitSettings: () => void } {
  const { isClient } = useCaps();
  const isWide = useWideLayout();
  const navigate = useNavigate();
  const type = useNavigationType();
  const location = useLocation();

  const trail = useRef<SettingsTrail>({ depth: 0 });
  useEffect(() => {
    trail.current = followTrail(trail.current, location, type);
  }, [location, type]);

  const exitSettings = useCallback(() => {
    const exit = settingsExit(trail.current);
    if (exit === -1) void navigate(exit);
    else void navigate(exit);
  }, [navigate]);

  return { settingsWeb: !isClient && isWide && isSettingsPath(location.pathname), exitSettings };
}
