/*
 * Checks when a server that starts in a session opens the preview, and when it is merely added to
 * the list of sites. `renderPorts` mounts the hook on a page where nothing hinders opening, and
 * `serve` then emits the event that announces a port. The results are read from `previewStore`,
 * the `setSide` spy and the router's location. `setSide` is a mere spy, so `side` changes only
 * when a test passes it.
 */
import type { PreviewPortsChangedEvent } from '@qd/contracts/preview.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, renderHook } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import type { Services } from '#app/services/services.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { createUserEventRouter } from '#app/services/userEvents.ts';
import { previewStore } from '../preview/model/index.ts';
import { usePreviewPortsAutoOpen, type PreviewPortsOptions } from './usePreviewPortsAutoOpen.ts';

beforeEach(() => {
  localStorage.clear();
  previewStore.reset();
});

const linkOf = (port: number, title = '') => `/p/p1/preview?port=${port}&title=${title}`;

async function renderPorts(options: Partial<PreviewPortsOptions> = {}, state?: unknown) {
  const userEvents = createUserEventRouter();
  const setSide = vi.fn();
  // The answer to the hook's first request. Port 9000 belongs to another session, so only port
  // 8000 may show up in the list of `s1`.
  const previews = [
    { port: 8000, preview_url: linkOf(8000, 'Docs'), session_id: 's1' },
    { port: 9000, preview_url: linkOf(9000), session_id: 'other' },
  ];
  const call = vi.fn(async () => ({ ports: [], previews }));
  const app = { api: { call }, stores: createStores() } as unknown as AppServices;
  const page = document.createElement('div');
  // Wide enough for the preview to open beside the page. At 999px, as in a later test, it is only
  // listed.
  page.style.width = '1020px';
  document.body.append(page);

  // These values all permit opening; a test overrides the one it is about, here or through
  // `rerender`.
  const props = {
    session: fakeSession({ session_id: 's1', project_id: 'p1' }),
    sessionId: 's1',
    mirror: false,
    pane: false,
    side: null,
    setSide,
    turn: 1,
    pageRef: { current: page },
    ...options,
  };
  const { result, rerender } = renderHook(
    (changed: Partial<PreviewPortsOptions>) => {
      // Returning the location lets a test see that the hook has replaced the history entry.
      usePreviewPortsAutoOpen({ ...props, ...changed });
      return useLocation();
    },
    {
      initialProps: {},
      wrapper: ({ children }) => (
        <MemoryRouter initialEntries={[{ pathname: '/sessions/s1', search: '?seq=3', state }]}>
          <ServicesProvider services={{ userEvents } as Partial<Services> as Services}>
            <AppServicesProvider value={app}>{children}</AppServicesProvider>
          </ServicesProvider>
        </MemoryRouter>
      ),
    },
  );
  // The known ports arrive.
  await act(async () => {});

  // Port and owner are separate from the project: a foreign `project_id` makes the hook drop the
  // whole event, a foreign `session_id` just that port.
  function serve(port: number, { project_id = 'p1', session_id = 's1' } = {}): void {
    const ports = [{ port, preview_url: linkOf(port, 'Shop'), session_id }];
    const payload: PreviewPortsChangedEvent = { project_id, added: [port], ports };
    act(() => userEvents.emit({ event_type: 'preview.ports_changed', payload }));
  }
  return { setSide, serve, rerender, location: () => result.current, page };
}

const sites = () => previewStore.get('s1').pv.list.map(({ url, title }) => title ?? url);

it('lists what is served already, and opens what begins to be', async () => {
  const { serve, setSide } = await renderPorts();
  expect(sites()).toEqual(['Docs']);
  expect(setSide).not.toHaveBeenCalled();
  serve(3000);
  expect(previewStore.get('s1').pv.cur).toBe('http://localhost:3000/');
  expect(setSide.mock.calls).toEqual([['preview']]);
  serve(4000, { project_id: 'other' });
  serve(4000, { session_id: 'other' });
  // Both events for port 4000 left no trace, and the newest site comes first.
  expect(sites()).toEqual(['Shop', 'Docs']);
});

it('opens the same server once in a turn', async () => {
  const { serve, setSide, rerender } = await renderPorts();
  serve(3000);
  // Within turn 1 both events have the key `1:localhost:3000`, so the second opens nothing. In
  // turn 2 the key is `2:localhost:3000`, which is new.
  serve(3000);
  expect(setSide).toHaveBeenCalledTimes(1);
  rerender({ turn: 2 });
  serve(3000);
  expect(setSide).toHaveBeenCalledTimes(2);
});

it('only lists it while the user looks at something else', async () => {
  const { serve, setSide, page, rerender } = await renderPorts({ side: 'files' });
  serve(3000);
  // The open files panel held back port 3000. Now no panel is open, and the width alone holds back
  // port 4000. Both join the known port 8000, which makes three sites.
  page.style.width = '999px';
  rerender({ side: null });
  serve(4000);
  expect(setSide).not.toHaveBeenCalled();
  expect(sites()).toHaveLength(3);
});

it('only lists it while the user writes in the preview, whose text would be lost', async () => {
  const { serve, setSide, page } = await renderPorts({ side: 'preview' });
  // A textarea counts by being there, without focus.
  page.innerHTML = '<div id="qd-preview-panel"><textarea></textarea></div>';
  previewStore.open('s1', 'http://localhost:3000/a');
  serve(4000);
  expect(previewStore.get('s1').pv.cur).toBe('http://localhost:3000/a');
  page.innerHTML = '';
  // The same port in the same turn opens now, because a server that was only listed is not marked
  // as opened.
  serve(4000);
  expect(previewStore.get('s1').pv.cur).toBe('http://localhost:4000/');
  expect(setSide).toHaveBeenCalledTimes(1);
});

it('leaves sessions alone whose servers run elsewhere', async () => {
  // With this session the hook neither asks for the known ports nor listens for new ones, so even
  // `Docs` is missing from the list.
  const session = fakeSession({ session_id: 's1', project_id: 'p1', control_side: 'local' });
  const { serve } = await renderPorts({ session });
  serve(3000);
  expect(sites()).toEqual([]);
});

it('shows the preview that a link asked for, once', async () => {
  const openPreview = { port: 5000, path: '/a', title: 'Linked' };
  const { setSide, location } = await renderPorts({}, { openPreview });
  expect(previewStore.get('s1').pv.cur).toBe('http://localhost:5000/a');
  expect(setSide).toHaveBeenCalledTimes(1);
  // Path and search stay, while the state that carried the request is gone. That is what keeps the
  // preview from being shown again.
  expect(location()).toMatchObject({ pathname: '/sessions/s1', search: '?seq=3', state: null });
});
