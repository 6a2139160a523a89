import { useEffect, useState } from 'react';

interface PageActivity {
  visible: boolean;
  focused: boolean;
}

/** Whether the page is in sight, and whether the keyboard is its own. */
export function usePageActivity(): PageActivity {
  const [activity, setActivity] = useState(readActivity);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function measure(): void {
      setActivity((held) => {
        const now = readActivity();
        return now.visible === held.visible && now.focused === held.focused ? held : now;
      });
    }
    // Between blur and focus of one click the page has neither, so it is asked after both.
    function measureSoon(): void {
      clearTimeout(timer);
      timer = setTimeout(measure, 0);
    }

    window.addEventListener('focus', measureSoon);
    window.addEventListener('blur', measureSoon);
    document.addEventListener('visibilitychange', measureSoon);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('focus', measureSoon);
      window.removeEventListener('blur', measureSoon);
      document.removeEventListener('visibilitychange', measureSoon);
    };
  }, []);
  return activity;
}

function readActivity(): PageActivity {
  return { visible: !document.hidden, focused: document.hasFocus() };
}
